import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { GlobalQueueItem, UtteranceEnd } from "./global-speech-queue.ts";
import { speechUtterance, type SpeechUtterance } from "./speech-utterance.ts";

/** What has come of an utterance. */
export type SpeechOutcome = "heard" | "cutOff" | "neverBegun";
/** Hears once how an utterance ended: false when it was heard out, true when it was stopped, dropped, refused or failed. */
export type SpeechEndListener = (interrupted: boolean, outcome: SpeechOutcome) => void;

/** What a synthesizer asks of the owner of the engine. */
export interface SpeechQueueOwner {
  enqueue(item: GlobalQueueItem): void;
  removeInstanceItems(instanceId: string): Promise<void>;
  /** The asker's own sentences end for good; urgent ones of others are only delayed. */
  stopAllInstances(instanceId: string): Promise<void>;
}

const endLogs: Record<UtteranceEnd, { told: string; failed: string }> = {
  finished: { told: "播放完成", failed: "回调执行失败" },
  stopped: { told: "调用停止回调", failed: "回调执行失败" },
  stoppedWithAll: { told: "调用全局停止回调", failed: "全局停止回调执行失败" },
  dropped: { told: "播放未完成", failed: "回调执行失败" },
};

/** The handle through which one part of the app speaks. Its stop touches only what it has queued itself. */
export class DeviceSpeechSynthesizer {
  constructor(
    readonly instanceId: string,
    private readonly manager: SpeechQueueOwner,
  ) {}

  /** Queued when this returns, heard later. */
  enqueuePlayItem(utterance: SpeechUtterance, onEnded?: SpeechEndListener) {
    this.log(() => `添加播放项到队列: ${utterance.text}`);
    this.manager.enqueue({
      utterance,
      instanceId: this.instanceId,
      onStarted: () => this.log(() => "播放开始"),
      onEnded: (end, hasBegun) => {
        this.log(() => `${endLogs[end].told}: ${utterance.utteranceId}`);
        try {
          onEnded?.(end !== "finished", end === "finished" ? "heard" : hasBegun ? "cutOff" : "neverBegun");
        } catch (error) {
          this.log(() => `${endLogs[end].failed}: ${printed(error)}`);
        }
      },
    });
  }

  speakText(text: string, isFleeting = false) {
    this.enqueuePlayItem(speechUtterance(text, { isFleeting }));
  }

  /** Whatever is queued after this call, also without waiting for it, is spoken. */
  async stopAndClearQueue() {
    this.log(() => "停止播放并清空队列");
    return this.succeeds("停止失败", () => this.manager.removeInstanceItems(this.instanceId));
  }

  /** Silences everybody. */
  async stopAll() {
    return this.succeeds("停止所有失败", () => this.manager.stopAllInstances(this.instanceId));
  }

  async disposeSynthesizer() {
    await this.stopAndClearQueue();
    print(() => `TTSManager 移除实例: ${this.instanceId}`);
    this.log(() => "资源已释放");
  }

  private async succeeds(failure: string, work: () => Promise<void>) {
    try {
      await work();
      return true;
    } catch (error) {
      this.log(() => `${failure}: ${printed(error)}`);
      return false;
    }
  }

  private log(line: () => string) {
    print(() => `DeviceSpeechSynthesizer[${this.instanceId}] ${line()}`);
  }
}
