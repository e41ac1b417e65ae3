import {
  makeDeviceException,
  makeServiceException,
  makeUnknownException,
  type AppException,
} from "../../core/app-exception.ts";
import type { Shown } from "../../core/shown.ts";
import { logOf, print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { RecordedSpeech } from "./recorded-speech.ts";
import type { RecordingManager } from "./recording-manager.ts";
import type { RecordingVadEvent } from "./recording/recording-vad-event.ts";
import { pressConfig, type VoiceInputConfig, type VoiceInputListener, type VoiceInputState } from "./voice-input.ts";

const log = logOf("VAD");

/** One request to listen, from its start to its last word. */
class VoiceInput {
  /** Ends early what a discarded input still waits for. */
  readonly discarded = Promise.withResolvers<void>();
  isDiscarded = false;
  /** It broke off by itself: its listener hears why, and not that somebody has thrown it away. */
  isBroken = false;
  isInBackground = false;
  /** Utterances are recognised one after the other, in the order in which they were spoken. */
  recognitions = Promise.resolve();
  timer: ReturnType<typeof setTimeout> | undefined;
  /** When the listening ends for want of speech, counted in the sound that was judged. */
  silentUntil = Infinity;
  judgedUntil = 0;
  /** When the microphone last brought any. */
  soundAt = -Infinity;
  readonly endings: (() => void)[] = [];

  constructor(
    readonly listener: VoiceInputListener,
    readonly config: VoiceInputConfig,
  ) {}

  discard() {
    this.isDiscarded = true;
    this.discarded.resolve();
  }

  tellIfDiscarded() {
    if (this.isDiscarded && !this.isBroken) this.listener.onVoiceInputDiscarded?.();
  }
}

/** A bus or a radio never stops speaking: after so many milliseconds what there is has to do. */
const longestListening = 30_000;
/** Without any sound from the microphone the clock ends the listening, after so much more time. */
const soundlessLimit = 5000;

type SpeechEnd = Extract<RecordingVadEvent, { type: "speechEnd" }>;
type Neighbours = {
  readonly recorder: RecordingManager;
  readonly speech: { stopAll(): Promise<unknown> };
  readonly recordedSpeech: RecordedSpeech;
  readonly app: Shown;
  /** Hears that a call takes the sound: it must not be recorded. */
  readonly interruptions: (began: () => void) => () => void;
};

/** Listens to the user, one request at a time, and brings whoever asked what was said. */
export class VoiceInputController {
  /** What runs before each start, in this order. */
  readonly startHooks: (() => void | Promise<void>)[] = [];
  private currentState: VoiceInputState = "stop";
  /** Stays until its last answer has come, which is after the state has become `stop`. */
  private input: VoiceInput | undefined;
  /** Waits for the running one to stop. Only the newest does, and a stop withdraws it. */
  private next: VoiceInput | undefined;
  private starting: Promise<void> | undefined;
  private stopping: Promise<void> | undefined;

  constructor(private readonly neighbours: Neighbours) {}

  get state() {
    return this.currentState;
  }

  setVoiceInputState(state: VoiceInputState) {
    if (state === this.currentState) return;
    this.currentState = state;
    this.input?.listener.onVoiceInputStateChanged(state);
  }

  /** Ends when the phone listens. A failure goes to the listener. */
  async startListening(listener: VoiceInputListener, config: VoiceInputConfig = pressConfig) {
    const input = (this.next = new VoiceInput(listener, config));
    while (this.next === input && (this.stopping || this.currentState !== "stop")) {
      if (this.stopping) {
        print("语音输入正在停止中，等待完成");
        // The new question takes the place of one that is still being recognised.
        this.input?.discard();
        await this.stopping;
      } else {
        print("语音输入状态不为stop，先停止当前录音");
        await this.end(true);
      }
    }
    if (this.next !== input) return listener.onVoiceInputDiscarded?.();
    this.next = undefined;
    this.input = input;
    this.setVoiceInputState("ready");
    this.starting = this.start(input);
    await this.starting;
  }

  private async start(input: VoiceInput) {
    const { recorder, speech, app, interruptions } = this.neighbours;
    const isVad = input.config.mode === "vad";
    try {
      input.endings.push(
        interruptions(() => {
          // Once all is said a call only delays the answer; but no new question begins in it.
          if (this.stopping) this.next = undefined;
          else void this.stopListening(true);
        }),
        app.onChange((isInFront) => {
          input.isInBackground = !isInFront;
          if (isInFront) return;
          // The question for the permission covers the app, too: a start goes on behind it.
          if (this.currentState !== "ready") void this.stopListening(true);
        }),
      );
      await speech.stopAll();
      await this.runStartHooks();
      if (isVad) {
        print("尝试启动 VAD 模式录音");
        input.endings.push(recorder.vadEvents((event) => this.handleVadEvent(input, event)));
        await recorder.startVadRecording({ cutsUtterances: !input.listener.onFinalRecording });
        print("VAD 模式录音启动成功");
      } else {
        print("尝试启动长按模式录音");
        await recorder.startRecording(() => void this.microphoneLost(input));
        print("录音启动成功");
      }
      this.setVoiceInputState("listening");
      this.waitForSpeech(input, false);
      if (isVad) {
        const timer = setTimeout(() => void this.end(false), longestListening);
        input.endings.push(() => clearTimeout(timer));
      }
      if (input.isInBackground) void this.stopListening(true);
    } catch (error) {
      this.endInput(input);
      this.input = undefined;
      const detail = `${isVad ? "VAD 录音启动异常" : "录音启动异常"}: ${printed(error)}`;
      const failure = makeServiceException("语音识别失败", { code: "ASR_RECORDER_ERROR", detail, underlying: error });
      if (!input.isDiscarded) input.listener.onVoiceInputError(failure);
      input.tellIfDiscarded();
    }
  }

  private async runStartHooks() {
    const { length } = this.startHooks;
    for (const hook of [...this.startHooks]) {
      await hook();
      if (this.startHooks.length !== length) throw new Error("The start hooks changed while they were running");
    }
  }

  private handleVadEvent(input: VoiceInput, event: RecordingVadEvent) {
    const isOver = this.stopping !== undefined;
    switch (event.type) {
      case "speechStart":
        log("检测到开始说话");
        input.silentUntil = Infinity;
        clearTimeout(input.timer);
        if (!isOver) this.setVoiceInputState("check");
        return;
      case "sound":
        input.soundAt = performance.now();
        return;
      case "judged":
        input.judgedUntil = event.until;
        if (!isOver && event.until >= input.silentUntil) this.endOfSpeech(input);
        return;
      case "lost":
        return void this.microphoneLost(input);
      case "failed": {
        const detail = `VAD 录音异常: ${printed(event.error)}`;
        return void this.breakOff(input, makeServiceException("语音识别失败", { code: "ASR_RECORDER_ERROR", detail }));
      }
      case "speechEnd":
        return this.utteranceEnded(input, event, isOver);
    }
  }

  private utteranceEnded(input: VoiceInput, { path, duration }: SpeechEnd, isOver: boolean) {
    const { filter = 0 } = input.config;
    log(() => `检测到停止说话, path=${printed(path)}, duration=${duration}`);
    if (!isOver) this.setVoiceInputState("listening");
    const isTooShort = duration < filter;
    if (isTooShort) log(() => `语音时长 ${duration}ms < ${filter}ms，忽略`);
    if (path !== undefined) this.takeUtterance(input, path, !isTooShort);
    // After a sound that was no word the wait for the first one begins anew.
    if (!isOver) this.waitForSpeech(input, !isTooShort);
  }

  private microphoneLost(input: VoiceInput) {
    const detail = "录音中断：麦克风被占用";
    return this.breakOff(
      input,
      makeDeviceException("麦克风被其他应用占用，请再说一次", { code: microphoneLost, detail }),
    );
  }

  /** Half a question must not be answered as if it were whole. */
  private async breakOff(input: VoiceInput, failure: AppException) {
    if (this.stopping || input.isDiscarded) return;
    input.isBroken = true;
    await this.end(true);
    input.listener.onVoiceInputError(failure);
  }

  private takeUtterance(input: VoiceInput, path: string, isWanted: boolean) {
    const { recordedSpeech } = this.neighbours;
    input.recognitions = input.recognitions.then(async () => {
      if (isWanted && !input.isDiscarded) {
        await Promise.race([recordedSpeech.recognizeVadSegment(path, whileWanted(input)), input.discarded.promise]);
      }
      await recordedSpeech.deleteRecordingFile(path, "删除 VAD 音频文件失败");
    });
  }

  private waitForSpeech(input: VoiceInput, isAfterSpeech: boolean) {
    clearTimeout(input.timer);
    const { mode, timeout = 0, afterSpeech } = input.config;
    const wait = isAfterSpeech && afterSpeech !== undefined ? afterSpeech : timeout >= 1 ? timeout * 1000 : undefined;
    if (mode !== "vad" || wait === undefined) return;
    // On a busy phone the detector lags behind, and the clock would end the input while somebody speaks.
    input.silentUntil = input.judgedUntil + wait;
    input.timer = setTimeout(() => this.endWithoutSound(input), wait + soundlessLimit);
  }

  /** What has been heard is judged first, however long a busy phone takes to load the detector. */
  private endWithoutSound(input: VoiceInput) {
    if (performance.now() - input.soundAt >= soundlessLimit) return this.endOfSpeech(input);
    input.timer = setTimeout(() => this.endWithoutSound(input), soundlessLimit);
  }

  private endOfSpeech(input: VoiceInput) {
    log(() => `无语音超时 (silentUntil=${input.silentUntil}ms)`);
    input.silentUntil = Infinity;
    void this.end(false);
  }

  /** Ends when the input is over and its files are gone. A second stop joins the first; discarding wins. */
  async stopListening(discard = false) {
    this.next = undefined;
    await this.end(discard);
  }

  private async end(discard: boolean) {
    if (discard) this.input?.discard();
    this.stopping ??= this.stop().finally(() => (this.stopping = undefined));
    await this.stopping;
  }

  private async stop() {
    await this.starting;
    const { input } = this;
    if (!input) return;
    clearTimeout(input.timer);
    try {
      await (input.config.mode === "vad" ? this.finishVadRecording(input) : this.finishPressRecording(input));
    } finally {
      this.input = undefined;
    }
  }

  /** The microphone goes off first; the last utterance still comes while the recorder stops. */
  private async finishVadRecording(input: VoiceInput) {
    const { recorder, recordedSpeech } = this.neighbours;
    let path: string | undefined;
    print("结束 VAD 模式录音");
    try {
      path = await recorder.stopVadRecording({
        onMicrophoneOff: () => this.setVoiceInputState("stop"),
        isWanted: () => !input.isDiscarded,
      });
      print(() => `VAD 录音停止, 最终文件: ${path}`);
      this.endInput(input);
      await input.recognitions;
      if (input.isDiscarded || path === undefined) return;
      if (input.listener.onFinalRecording) {
        await Promise.race([input.listener.onFinalRecording(path), input.discarded.promise]);
      } else input.listener.onRecognitionCompleted();
    } catch (error) {
      print(() => `停止 VAD 录音异常: ${printed(error)}`);
      const detail = `停止 VAD 录音异常: ${printed(error)}`;
      this.tellFailure(input, makeUnknownException("语音识别失败", { code: "UNKNOWN_APP_EXCEPTION", detail }));
    } finally {
      this.endInput(input);
      await recordedSpeech.deleteRecordingFile(path, "删除 VAD 最终文件失败");
      input.tellIfDiscarded();
    }
  }

  private async finishPressRecording(input: VoiceInput) {
    const { recorder, recordedSpeech } = this.neighbours;
    let path: string | undefined;
    print("结束长按模式录音");
    try {
      path = await recorder.stopRecording();
      this.endInput(input);
      if (input.isDiscarded || path === undefined) return;
      const recognition = recordedSpeech.recognizeRecording(path, whileWanted(input));
      await Promise.race([recognition, input.discarded.promise]);
    } catch (error) {
      // The message is read aloud: the program's own words stand in the log.
      const detail = `语音识别发生未知异常: ${printed(error)}`;
      print(() => detail);
      this.tellFailure(input, makeUnknownException("语音识别失败", { code: "UNKNOWN_APP_EXCEPTION", detail }));
    } finally {
      this.endInput(input);
      await recordedSpeech.deleteRecordingFile(path, "删除录音文件失败");
      input.tellIfDiscarded();
    }
  }

  private tellFailure(input: VoiceInput, failure: AppException) {
    this.endInput(input);
    if (!input.isDiscarded) input.listener.onVoiceInputError(failure);
  }

  private endInput(input: VoiceInput) {
    clearTimeout(input.timer);
    for (const end of input.endings.splice(0)) end();
    this.setVoiceInputState("stop");
  }
}

export const microphoneLost = "MICROPHONE_LOST";

/** The listener of an input, deaf to what comes after it was discarded. */
function whileWanted(input: VoiceInput): VoiceInputListener {
  const { listener } = input;
  const tell = (news: () => void) => {
    if (!input.isDiscarded) news();
  };
  return {
    onVoiceInputStateChanged: (state) => tell(() => listener.onVoiceInputStateChanged(state)),
    onRecognitionStarted: () => tell(() => listener.onRecognitionStarted()),
    onRecognizedText: (text) => tell(() => listener.onRecognizedText(text)),
    onRecognitionCompleted: () => tell(() => listener.onRecognitionCompleted()),
    onVoiceInputError: (error) => tell(() => listener.onVoiceInputError(error)),
    ...(listener.onFinalRecording && {
      onFinalRecording: async (path) => {
        if (!input.isDiscarded) await listener.onFinalRecording!(path);
      },
    }),
  };
}
