import type { Announcer } from "../../../core/announcer.ts";
import { AppException } from "../../../core/app-exception.ts";
import { Bloc, type Work } from "../../../core/bloc.ts";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type { Shown } from "../../../core/shown.ts";
import { tellNotSaved } from "../../../ui/pieces/snack-bar.ts";
import { supersededCode, type DeviceSpeechVoiceManager } from "./device-speech-voice-manager.ts";
import { defaultEngineOf, type EngineInfo } from "./installed-engines.ts";
import type { VoiceInfo } from "./voice-info.ts";

export type VoiceSettingsState = {
  readonly loading: boolean;
  readonly errorMessage?: string | undefined;
  /** Sorted by name. */
  readonly voices: readonly VoiceInfo[];
  readonly selectedVoice?: VoiceInfo | undefined;
  /** The phone's own engine first. */
  readonly engines: readonly EngineInfo[];
  readonly selectedEngine?: EngineInfo | undefined;
};

export type VoiceSettingsEvent =
  { type: "loadRequested" } | { type: "engineChosen"; engine: EngineInfo } | { type: "voiceChosen"; voice: VoiceInfo };

/** What can speak: an engine that was switched to, and one of its Chinese voices. */
type Choice = {
  readonly engine: EngineInfo | undefined;
  readonly voices: readonly VoiceInfo[];
  readonly voice: VoiceInfo;
  /** Found when the page opened; nobody has asked for it to be stored. */
  readonly isFound?: boolean;
};

type VoiceServices = {
  readonly voiceManager: DeviceSpeechVoiceManager;
  readonly config: ConfigManager;
  readonly announcer: Announcer;
  readonly shown: Shown;
};

const engineNotice = "这个语音引擎不能用，已换回原来的声音";
const voiceNotice = "这个声音不能用，已换回原来的声音";

/**
 * The choice of speech engine and voice. Each is heard when it is chosen, and stored on every way out: by then it can speak, for
 * who no longer hears the app can't repair it.
 */
export class VoiceSettingsBloc extends Bloc<VoiceSettingsEvent, VoiceSettingsState> {
  protected override readonly lanes = {
    loadRequested: { replaces: "choice" },
    engineChosen: { replaces: "choice" },
    voiceChosen: { replaces: "choice" },
  };
  /** What the user wants now, and the newest that was heard. */
  private choice?: Choice | undefined;
  private proven?: Choice | undefined;
  private lastSave: Promise<unknown> = Promise.resolve();

  constructor(private readonly services: VoiceServices) {
    super({ loading: true, voices: [], engines: [] });
  }

  override open() {
    const { shown, voiceManager } = this.services;
    this.add({ type: "loadRequested" });
    this.keep(
      shown.onChange((isShown) => {
        // The system may end an app in the background without a word.
        if (isShown) return;
        voiceManager.stopPreview().catch((error: unknown) => print(() => `停止预览失败: ${printed(error)}`));
        void this.save();
      }),
    );
  }

  override close() {
    if (this.closed) return;
    super.close();
    void this.leave();
  }

  private async leave() {
    const isGivenUp = this.proven !== undefined && this.state.selectedEngine?.name !== this.proven.engine?.name;
    await this.services.voiceManager.release(this.save());
    if (isGivenUp) this.services.announcer.announce(engineNotice);
  }

  protected handle(event: VoiceSettingsEvent, work: Work<VoiceSettingsState>) {
    switch (event.type) {
      case "loadRequested":
        return this.load(work);
      case "engineChosen":
        return this.chooseEngine(event.engine, work);
      case "voiceChosen":
        return this.chooseVoice(event.voice, work);
    }
  }

  private get rate() {
    return this.services.config.getConfigDomain("voice").rate;
  }

  private async load(work: Work<VoiceSettingsState>) {
    work.emit({ ...this.state, loading: true, errorMessage: undefined });
    const { voiceManager, config } = this.services;
    let failure = "初始化失败";
    try {
      await work.wait(voiceManager.initialize());
      const saved = config.getConfigDomain("voice");
      const engines = ownEngineFirst(await work.wait(voiceManager.getAvailableEngines()));
      const savedEngine = engines.find(({ name }) => name === saved.engine) ?? engines[0];
      print(() => `已加载 ${engines.length} 个引擎，当前选中: ${savedEngine?.label ?? "无"}`);
      work.emit({ ...this.state, engines, selectedEngine: savedEngine });
      const engine = await this.firstThatWorks(new Set([savedEngine, engines[0]]), work);
      failure = "加载语音列表失败";
      const voices = await this.loadVoices(work);
      failure = "初始化失败";
      const voice =
        voices.find(({ locale, name }) => locale === saved.locale && name === saved.name) ??
        voices.find(({ locale }) => locale === saved.locale) ??
        voices[0];
      if (voice) {
        await work.wait(voiceManager.useVoice(voice, this.rate));
        // One that has been uninstalled is given up here: else each start of the app would tell that it is gone.
        const isGone = saved.engine !== undefined && saved.engine !== savedEngine?.name;
        this.choice = this.proven = { engine, voices, voice, isFound: !isGone };
      }
      work.emit({ ...this.state, loading: false, selectedEngine: engine, voices, selectedVoice: voice });
    } catch (error) {
      if (!work.isOver) work.emit({ ...this.state, loading: false, errorMessage: messageOf(error, failure) });
    }
  }

  /** The voices of an engine that can't be switched to are those of another one. */
  private async firstThatWorks(engines: ReadonlySet<EngineInfo | undefined>, work: Work<VoiceSettingsState>) {
    let failure: unknown;
    for (const engine of engines) {
      try {
        if (engine) await work.wait(this.services.voiceManager.setEngine(engine.name));
        return engine;
      } catch (error) {
        if (work.isOver) throw error;
        if (isSuperseded(error)) print("_loadEngines: setEngine 被新请求取代，跳过");
        else print(() => `初始化引擎切换失败: ${printed(error)}`);
        failure = error;
      }
    }
    throw failure;
  }

  private async loadVoices(work: Work<VoiceSettingsState>) {
    const voices = await work.wait(this.services.voiceManager.getVoices());
    return voices.toSorted((one, other) => (one.displayName < other.displayName ? -1 : 1));
  }

  private async chooseEngine(engine: EngineInfo, work: Work<VoiceSettingsState>) {
    work.emit({ ...this.state, selectedEngine: engine, loading: true, errorMessage: undefined });
    try {
      await work.wait(this.services.voiceManager.setEngine(engine.name));
      const voices = await this.loadVoices(work);
      const [voice] = voices;
      if (!voice) throw new Error("没有找到zh-CN语音");
      print(() => `自动选择语音: ${voice.displayName}`);
      this.choice = { engine, voices, voice };
      work.emit({ ...this.state, loading: false, voices, selectedVoice: voice });
      await this.prove(this.choice, work);
    } catch (error) {
      if (work.isOver) {
        if (isSuperseded(error)) print("_onEngineChanged: setEngine 被新请求取代，跳过 UI 重置");
        return;
      }
      print(() => `切换引擎失败: ${printed(error)}`);
      await this.goBack(engineNotice, work);
    }
  }

  private async chooseVoice(chosen: VoiceInfo, work: Work<VoiceSettingsState>) {
    if (!this.choice) return;
    // Whoever is quicker than the switch to another engine stays with this one.
    const { engine, voices } = this.choice;
    // While a failed engine is given up, its voices are still shown.
    const isKnown = voices.includes(chosen);
    const voice = isKnown ? chosen : this.choice.voice;
    const isSwitching = this.state.loading || !isKnown;
    this.choice = { engine, voices, voice };
    work.emit({ ...this.state, loading: false, selectedEngine: engine, voices, selectedVoice: voice });
    try {
      if (isSwitching && engine) await work.wait(this.services.voiceManager.setEngine(engine.name));
      await this.prove(this.choice, work);
    } catch (error) {
      if (work.isOver) return;
      print(() => `语音预览失败: ${printed(error)}`);
      await this.goBack(voiceNotice, work);
    }
  }

  private async prove(choice: Choice, work: Work<VoiceSettingsState>) {
    if (await work.wait(this.services.voiceManager.previewVoice(choice.voice, this.rate))) this.proven = choice;
  }

  /** To what spoke last: a choice that stays silent must not remain. */
  private async goBack(notice: string, work: Work<VoiceSettingsState>) {
    const { voiceManager, announcer } = this.services;
    const former = this.proven;
    this.choice = former;
    try {
      if (!former) throw new Error("没有找到zh-CN语音");
      const { engine: selectedEngine, voices, voice } = former;
      if (selectedEngine) await work.wait(voiceManager.setEngine(selectedEngine.name));
      await work.wait(voiceManager.useVoice(voice, this.rate));
      work.emit({ ...this.state, loading: false, selectedEngine, voices, selectedVoice: voice });
      announcer.announce(notice);
    } catch (error) {
      if (!work.isOver) work.emit({ ...this.state, loading: false, errorMessage: messageOf(error, "切换引擎失败") });
    }
  }

  /** Ends when the disk has this choice and those before it. */
  private save() {
    return (this.lastSave = Promise.all([this.lastSave, this.saveChoice()]));
  }

  private async saveChoice() {
    // An engine that nobody has heard yet may be mute.
    const choice = this.choice?.engine?.name === this.proven?.engine?.name ? this.choice : this.proven;
    if (!choice || choice.isFound) return;
    const { engine, voice } = choice;
    const { config, announcer } = this.services;
    const { engine: storedEngine, locale, name } = config.getConfigDomain("voice");
    // Who never chose an engine, or one that has gone, keeps the phone's own, whichever that is.
    const { engines } = this.state;
    const hasChosen = engines.some(({ name: known }) => known === storedEngine);
    const newEngine = !hasChosen && engine?.name === engines[0]?.name ? undefined : engine?.name;
    if (newEngine === storedEngine && voice.locale === locale && voice.name === name) return;
    try {
      await config.updateConfigDomain("voice", { engine: newEngine, locale: voice.locale, name: voice.name });
      print(() => `语音设置已保存: 语音=${voice.displayName}, 引擎=${printed(engine?.label)}`);
    } catch (error) {
      print(() => `保存语音设置失败: ${printed(error)}`);
      tellNotSaved(announcer);
    }
  }
}

function ownEngineFirst(engines: readonly EngineInfo[]) {
  const own = defaultEngineOf(engines);
  return own ? [own, ...engines.filter(({ name }) => name !== own.name)] : [];
}

const isSuperseded = (error: unknown) => error instanceof AppException && error.code === supersededCode;

/** For ears: why it failed stands in the log. */
function messageOf(error: unknown, what: string) {
  print(() => `${what}: ${printed(error)}`);
  return `${what}，请重试`;
}
