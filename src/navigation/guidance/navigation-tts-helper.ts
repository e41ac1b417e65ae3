import { print } from "../../core/print.ts";
import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import { speechUtterance, type ChannelBehavior, type TtsPriority } from "../../speech/output/speech-utterance.ts";

export type NavigationSpeechCategory =
  | "nav_instruction"
  | "nav_proximity"
  | "nav_compass"
  | "nav_poi"
  | "nav_heading"
  | "nav_arrival"
  | "nav_turn"
  | "nav_reroute";

/** The voice of one navigation feature. Each owner has its own, and silences only that. */
export class NavigationTtsHelper {
  private isReleased = false;

  constructor(private readonly synthesizer: DeviceSpeechSynthesizer) {
    print("NavigationTtsHelper: 创建实例");
  }

  /** Ends when the text is queued, not when it has been heard. */
  async speakNavigationText(
    text: string,
    category: NavigationSpeechCategory = "nav_instruction",
    priority: TtsPriority = "normal",
  ) {
    await this.speakNavigationUtterance(text, category, priority, "replace");
  }

  async stopNavigationSpeech() {
    if (!this.isReleased) await this.synthesizer.stopAndClearQueue();
  }

  releaseNavigationTts() {
    if (this.isReleased) return;
    this.isReleased = true;
    void this.synthesizer.disposeSynthesizer();
    print("NavigationTtsHelper: 释放实例");
  }

  private async speakNavigationUtterance(
    text: string,
    channel: NavigationSpeechCategory,
    priority: TtsPriority,
    channelBehavior: ChannelBehavior,
  ) {
    if (this.isReleased) {
      print("NavigationTtsHelper: 已释放，跳过播报");
      return;
    }
    if (text === "") {
      print("NavigationTtsHelper: 文本为空，跳过");
      return;
    }
    print(() => `NavigationTtsHelper: 播报 [TtsPriority.${priority}/${channel}] - ${text}`);
    this.synthesizer.enqueuePlayItem(speechUtterance(text, { priority, channel, channelBehavior }));
  }
}
