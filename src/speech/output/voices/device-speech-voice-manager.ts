import { makeDeviceException } from "../../../core/app-exception.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { translateKey } from "../../../core/language/translations.ts";
import type { Channels } from "../../../platform/channels.ts";
import type { InstalledEngines } from "./installed-engines.ts";
import { isRefusal, TtsPlugin } from "../tts-plugin.ts";
import { chineseVoices, offeredVoices, type VoiceInfo } from "./voice-info.ts";

const log = (line: string | (() => string)) =>
  print(() => `DeviceSpeechVoiceManager: ${typeof line === "string" ? line : line()}`);

/** Lets the user listen to engines and voices. Meanwhile the engine reports to it and not to the app's own speech. */
export class DeviceSpeechVoiceManager {
  private plugin?: TtsPlugin | undefined;
  private knownVoices?: readonly VoiceInfo[] | undefined;
  private isPreviewing = false;
  private engineChange = 0;

  constructor(
    private readonly channels: Channels,
    private readonly engines: InstalledEngines,
    private readonly mainSpeech: { reinitialize(): Promise<void> },
  ) {}

  getAvailableEngines() {
    return this.engines.getAvailableEngines();
  }

  isEngineAvailable(name: string) {
    return this.engines.isEngineAvailable(name);
  }

  async initialize() {
    await this.getPlugin();
  }

  private async getPlugin() {
    if (this.plugin) {
      log("已经初始化，跳过");
      return this.plugin;
    }
    log("开始初始化...");
    const plugin = new TtsPlugin(this.channels);
    this.plugin = plugin;
    plugin.register();
    try {
      await plugin.setSharedInstance(false);
    } catch (error) {
      log(() => `初始化失败 - ${printed(error)}`);
      plugin.release();
      if (this.plugin === plugin) this.plugin = undefined;
      throw error;
    }
    log("初始化完成");
    return plugin;
  }

  /** The Chinese voices of the engine. */
  async getVoices(): Promise<readonly VoiceInfo[]> {
    const plugin = await this.getPlugin();
    if (this.knownVoices) return chineseVoices(this.knownVoices);
    const change = this.engineChange;
    try {
      log("获取系统语音列表...");
      const voices = offeredVoices(await plugin.getVoices());
      log(() => `共获取到 ${voices.length} 个语音`);
      // Another engine may have been chosen meanwhile.
      if (change === this.engineChange) this.knownVoices = voices;
      return chineseVoices(voices);
    } catch (error) {
      log(() => `获取语音列表失败 - ${printed(error)}`);
      throw error;
    }
  }

  /** Fails with the code "TtsSuperseded" when another engine was asked for before this one was set. */
  async setEngine(name: string) {
    const change = ++this.engineChange;
    try {
      const plugin = await this.getPlugin();
      log(() => `设置引擎 - ${name}`);
      await plugin.setEngine(name);
      if (change !== this.engineChange) {
        throw makeDeviceException("语音引擎的切换已被新的选择取代", { code: supersededCode });
      }
      this.knownVoices = undefined;
      log("引擎设置完成，已清除语音缓存");
    } catch (error) {
      log(() => `设置引擎失败 - ${printed(error)}`);
      throw error;
    }
  }

  async previewVoice({ name, locale, displayName }: VoiceInfo) {
    const plugin = await this.getPlugin();
    await this.stopPreview();
    log(() => `开始预览语音 - ${displayName}`);
    this.isPreviewing = true;
    try {
      await plugin.setLanguage(locale);
      await plugin.setVoice(name, locale);
      if (isRefusal(await plugin.speak(translateKey("A00205"), crypto.randomUUID()))) {
        throw makeDeviceException("语音引擎拒绝朗读");
      }
      log("语音预览播放完成");
    } catch (error) {
      this.isPreviewing = false;
      log(() => `预览语音失败 - ${printed(error)}`);
      throw error;
    }
  }

  async stopPreview() {
    if (!this.plugin || !this.isPreviewing) return;
    await this.plugin.stop();
    this.isPreviewing = false;
    log("已停止预览");
  }

  /** Gives the engine back to the app's own speech. Never fails. */
  async release() {
    log("开始释放资源...");
    await this.stopPreview().catch((error: unknown) => log(() => `停止预览失败 - ${printed(error)}`));
    this.plugin?.release();
    this.plugin = undefined;
    this.isPreviewing = false;
    this.knownVoices = undefined;
    this.engineChange++;
    try {
      await this.mainSpeech.reinitialize();
      log("已通知主TTS重新初始化");
    } catch (error) {
      log(() => `通知主TTS重新初始化失败 - ${printed(error)}`);
    }
    log("资源释放完成");
  }
}

export const supersededCode = "TtsSuperseded";
