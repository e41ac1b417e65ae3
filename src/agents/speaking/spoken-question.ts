import type { UserAgent } from "./user-agent.ts";
import type { AppException } from "../../core/app-exception.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { recorderError } from "../../speech/input/recording/recorder-errors.ts";
import type { VoiceInputListener, VoiceInputState } from "../../speech/input/voice-input.ts";

/** Nobody asks anything in less, and what is recorded in it is no sound file. */
const shortestQuestion = 200;

/** One question, spoken while a button is held. */
export class SpokenQuestion implements VoiceInputListener {
  private text = "";
  private listeningSince = Infinity;
  private isCancelled = false;
  private starting = Promise.resolve();
  private readonly release = Promise.withResolvers<void>();
  /** Ends when the button has been let go to ask. */
  readonly released = this.release.promise;
  private readonly hearing = Promise.withResolvers<string | undefined>();
  /** What was understood; nothing when the question was thrown away. Fails when the phone can't hear or understand. */
  readonly heard = this.hearing.promise;

  constructor(
    private readonly userAgent: UserAgent,
    private readonly onListening: () => void,
    /** Whose question it is, for the log. */
    private readonly owner: string,
  ) {}

  start() {
    this.starting = this.listen();
  }

  private async listen() {
    try {
      await this.userAgent.startListening(this);
    } catch (error) {
      this.log(() => `开始语音输入失败: ${printed(error)}`);
      this.fail("录音启动失败", error);
    }
    // It may have waited for its turn, and nobody else would stop it.
    if (this.isCancelled) await this.throwAway();
  }

  /** Ends when everything that was said has been understood. */
  async finish() {
    if (performance.now() - this.listeningSince < shortestQuestion) return this.cancel("");
    this.release.resolve();
    try {
      await this.userAgent.stopListening(false);
      this.hearing.resolve(this.text.trim());
    } catch (error) {
      this.log(() => `停止语音输入失败: ${printed(error)}`);
      this.fail("语音识别失败", error);
    }
  }

  /** Whoever waits learns of it when the phone doesn't listen any more: its start silences what is said before. */
  async cancel(heard?: "") {
    this.isCancelled = true;
    await this.throwAway();
    await this.starting;
    this.hearing.resolve(heard);
  }

  private async throwAway() {
    await this.userAgent
      .stopListening(true)
      .catch((error: unknown) => this.log(() => `停止语音输入失败: ${printed(error)}`));
  }

  onVoiceInputStateChanged(state: VoiceInputState) {
    this.log(() => `语音输入状态变化: ${state}`);
    if (state !== "listening" || this.isCancelled) return;
    this.listeningSince = performance.now();
    this.onListening();
  }

  onRecognitionStarted() {
    this.log(() => "开始语音识别");
  }

  onRecognizedText(text: string) {
    this.log(() => `收到语音文本: ${text}`);
    this.text += text;
  }

  onRecognitionCompleted() {
    this.log(() => "语音识别完成");
    this.hearing.resolve(this.text.trim());
  }

  onVoiceInputError(error: AppException) {
    this.log(() => `语音输入错误: ${printed(error)}`);
    this.hearing.reject(error);
  }

  onVoiceInputDiscarded() {
    if (!this.isCancelled) this.hearing.resolve(undefined);
  }

  private log(line: () => string) {
    print(() => `${this.owner}: ${line()}`);
  }

  private fail(message: string, error: unknown) {
    this.hearing.reject(recorderError(message, String(error), error));
  }
}
