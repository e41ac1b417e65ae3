import { AppException } from "../../../core/app-exception.ts";
import { Bloc } from "../../../core/bloc.ts";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { copyVoiceConfig } from "../../../core/configuration/voice-config.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { supersededCode, type DeviceSpeechVoiceManager } from "./device-speech-voice-manager.ts";
import { defaultEngineOf, type EngineInfo } from "./installed-engines.ts";
import type { VoiceInfo } from "./voice-info.ts";

export type VoiceSettingsState = {
  readonly loading: boolean;
  readonly errorMessage?: string | undefined;
  /** As the engine delivers them, and sorted by name. */
  readonly voices: readonly VoiceInfo[];
  readonly shownVoices: readonly VoiceInfo[];
  /** The phone's own engine first. */
  readonly engines: readonly EngineInfo[];
  readonly selectedEngine?: EngineInfo | undefined;
  readonly selectedVoice?: VoiceInfo | undefined;
  /** What was selected when the page opened. */
  readonly initialEngine?: EngineInfo | undefined;
  readonly initialVoice?: VoiceInfo | undefined;
  readonly previewingVoice?: VoiceInfo | undefined;
  readonly focusedIndex?: number | undefined;
  /** The choice is kept and the engine given back. */
  readonly mayClose: boolean;
};

export type VoiceSettingsEvent =
  | { type: "loadRequested" }
  | { type: "engineChosen"; engine: EngineInfo }
  | { type: "voiceChosen"; voice: VoiceInfo }
  | { type: "rowFocused"; index: number | undefined }
  | { type: "leaveRequested" };

const start: VoiceSettingsState = { loading: true, voices: [], shownVoices: [], engines: [], mayClose: false };

/** The choice of speech engine and voice. A voice is heard when it is chosen; the choice is kept on leaving. */
export class VoiceSettingsBloc extends Bloc<VoiceSettingsEvent, VoiceSettingsState> {
  private isLeaving = false;
  private isReleased = false;

  constructor(
    private readonly voiceManager: DeviceSpeechVoiceManager,
    private readonly config: ConfigManager,
  ) {
    super(start);
  }

  override open() {
    this.add({ type: "loadRequested" });
  }

  override close() {
    super.close();
    if (!this.isReleased) void this.release();
  }

  protected handle(event: VoiceSettingsEvent) {
    switch (event.type) {
      case "loadRequested":
        return this.load();
      case "engineChosen":
        return this.chooseEngine(event.engine);
      case "voiceChosen":
        this.change({ selectedVoice: event.voice });
        return this.preview(event.voice);
      case "rowFocused":
        return this.change({ focusedIndex: event.index });
      case "leaveRequested":
        return this.leave();
    }
  }

  private change(change: Partial<VoiceSettingsState>) {
    this.emit({ ...this.state, ...change });
  }

  private async load() {
    this.change({ loading: true, errorMessage: undefined });
    try {
      await this.voiceManager.initialize();
      await this.loadEngines();
      await this.loadVoices();
      const { locale, name } = this.config.getConfigDomain("voice");
      const { shownVoices } = this.state;
      const saved =
        shownVoices.find((voice) => voice.locale === locale && voice.name === name) ??
        shownVoices.find((voice) => voice.locale === locale) ??
        shownVoices[0];
      if (saved) this.change({ selectedVoice: saved, initialVoice: saved });
    } catch (error) {
      this.change({ errorMessage: `初始化失败: ${printed(error)}`, loading: false });
    }
  }

  private async loadEngines() {
    try {
      const delivered = await this.voiceManager.getAvailableEngines();
      const ownEngine = defaultEngineOf(delivered);
      const engines = ownEngine ? [ownEngine, ...delivered.filter(({ name }) => name !== ownEngine.name)] : [];
      const savedName = this.config.getConfigDomain("voice").engine;
      const selectedEngine = engines.find(({ name }) => name === savedName) ?? ownEngine;
      this.change({ engines, selectedEngine, initialEngine: selectedEngine });
      print(() => `已加载 ${engines.length} 个引擎，当前选中: ${selectedEngine?.label ?? "无"}`);
      if (selectedEngine) await this.voiceManager.setEngine(selectedEngine.name);
    } catch (error) {
      if (isSuperseded(error)) print("_loadEngines: setEngine 被新请求取代，跳过");
      else print(() => `初始化引擎切换失败: ${printed(error)}`);
    }
  }

  private async loadVoices() {
    const { selectedEngine } = this.state;
    const isWanted = () => this.state.selectedEngine?.name === selectedEngine?.name;
    try {
      const voices = await this.voiceManager.getVoices();
      if (!isWanted()) return;
      const shownVoices = [...voices].sort((one, other) => (one.displayName < other.displayName ? -1 : 1));
      this.change({ voices, shownVoices, loading: false });
    } catch (error) {
      if (isWanted()) this.change({ errorMessage: `加载语音列表失败: ${printed(error)}`, loading: false });
    }
  }

  private async chooseEngine(engine: EngineInfo) {
    if (engine.name === this.state.selectedEngine?.name) return;
    this.change({ selectedEngine: engine, loading: true, errorMessage: undefined });
    const isWanted = () => !this.closed && this.state.selectedEngine?.name === engine.name;
    try {
      await this.voiceManager.setEngine(engine.name);
      if (!isWanted()) return;
      await this.loadVoices();
      if (!isWanted()) return;
      const { shownVoices } = this.state;
      const isChinese = ({ locale, language }: VoiceInfo) => locale.startsWith("zh") || language.startsWith("zh");
      const selectedVoice = shownVoices.find(isChinese) ?? shownVoices[0];
      if (!selectedVoice) return;
      this.change({ selectedVoice });
      print(() => `自动选择语音: ${selectedVoice.displayName}`);
    } catch (error) {
      if (isSuperseded(error)) {
        print("_onEngineChanged: setEngine 被新请求取代，跳过 UI 重置");
        return;
      }
      print(() => `切换引擎失败: ${printed(error)}`);
      if (isWanted()) this.change({ errorMessage: `切换引擎失败: ${printed(error)}`, loading: false });
    }
  }

  private async preview(voice: VoiceInfo) {
    const isWanted = () => this.state.previewingVoice === voice;
    try {
      if (this.state.previewingVoice) await this.voiceManager.stopPreview();
      this.change({ previewingVoice: voice });
      await this.voiceManager.previewVoice(voice);
    } catch (error) {
      print(() => `语音预览失败: ${printed(error)}`);
    }
    if (isWanted()) this.change({ previewingVoice: undefined });
  }

  private async leave() {
    if (this.isLeaving) return;
    this.isLeaving = true;
    await this.save();
    await this.release();
    this.change({ mayClose: true });
  }

  private async release() {
    this.isReleased = true;
    await this.voiceManager.release();
  }

  private async save() {
    const { selectedVoice, initialVoice, selectedEngine, initialEngine } = this.state;
    const newVoice = selectedVoice?.id === initialVoice?.id ? undefined : selectedVoice;
    const newEngine = selectedEngine?.name === initialEngine?.name ? undefined : selectedEngine;
    if (!newVoice && !newEngine) return;
    try {
      await this.config.updateConfigDomain(
        "voice",
        copyVoiceConfig(this.config.getConfigDomain("voice"), {
          ...(newVoice && { locale: newVoice.locale, name: newVoice.name }),
          ...(newEngine && { engine: newEngine.name }),
        }),
      );
      print(
        () => `语音设置已保存: 语音=${printed(selectedVoice?.displayName)}, 引擎=${printed(selectedEngine?.label)}`,
      );
    } catch (error) {
      print(() => `保存语音设置失败: ${printed(error)}`);
    }
  }
}

const isSuperseded = (error: unknown) => error instanceof AppException && error.code === supersededCode;
