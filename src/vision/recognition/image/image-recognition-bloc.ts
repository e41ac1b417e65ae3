import type { Assistant } from "../../../agents/assistant.ts";
import type { TaskEndReason } from "../../../agents/commands/agent-task.ts";
import type { LookoutAgent, LookoutAgentDelegate } from "../../lookout/lookout-agent.ts";
import type { AgentMessage } from "../../../conversations/messages/agent-message.ts";
import type { Announcer } from "../../../core/announcer.ts";
import { toAppException, userMessageForException, type AppException } from "../../../core/app-exception.ts";
import { Bloc } from "../../../core/bloc.ts";
import { whileShown } from "../../../core/shown.ts";
import type { PageOpener } from "../../../core/page-route.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { translateKey, type TextKey } from "../../../core/language/translations.ts";
import type { Platform } from "../../../platform/platform.ts";
import { comfortWhileWaiting } from "../../../speech/output/comfort-words.ts";
import type { SoundPlayer } from "../../../speech/sounds/sound-player.ts";
import type { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import { askToWait } from "../../../ui/tabs/ask-to-wait.ts";
import type { Tab } from "../../../ui/tabs/tab-page.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { delay } from "../../camera/delay.ts";
import { AnswerWait } from "./answer-wait.ts";
import {
  isWaitingForText,
  type ImageRecognitionChange,
  type ImageRecognitionEvent,
  type ImageRecognitionState,
  type RecordingIntent,
} from "./image-recognition-state.ts";
import { NoticePages } from "../../../agents/speaking/notice-pages.ts";
import { PhotoConversation } from "../../asking/photo-conversation.ts";
import { PhotoTaker } from "../../asking/photo-taker.ts";
import { SpokenQuestion } from "../../../agents/speaking/spoken-question.ts";

export type ImageRecognitionServices = {
  readonly camera: CameraService;
  readonly assistant: Assistant;
  readonly lookout: LookoutAgent;
  readonly sounds: SoundPlayer;
  readonly vibration: VibrateService;
  /** Counts how often people use the app. */
  readonly usage: { recordFeatureUsage(): Promise<void> };
};

type Surroundings = {
  readonly tab: Tab;
  readonly pages: PageOpener;
  readonly announcer: Announcer;
  readonly platform: Pick<Platform, "permissions" | "files" | "screenReader" | "system">;
};

/** Farther away than this, in CSS pixels, letting go cancels. */
const cancelDistance = 50;

/** Milliseconds in which the tab opens its question for the camera. */
const timeToAsk = 500;

const owner = "ImageRecognitionBloc";
const log = (line: string | (() => string)) => print(() => `${owner}: ${typeof line === "string" ? line : line()}`);

/** A photo is taken and told aloud, and answers questions. Until the first word is there, the user can't leave the page. */
export class ImageRecognitionBloc
  extends Bloc<ImageRecognitionEvent, ImageRecognitionState>
  implements LookoutAgentDelegate
{
  private readonly photoTaker: PhotoTaker;
  private readonly photo: PhotoConversation;
  private readonly notices: NoticePages;
  /** What the user waits for. Each way out aborts it, and whoever works for it sees that after each wait. */
  private work = new AbortController();
  private question: SpokenQuestion | undefined;
  private isFingerDown = false;
  private readonly wait: AnswerWait;
  /** Since the tap, or since the question was said. */
  private waitingSince = 0;
  private endComfort = () => {};
  /** What the user was at when the page was hidden. */
  private cutOff: "提问中断了，请再问一次" | "识别中断了，请重新拍照" | undefined;
  private stopFollowingReply = () => {};
  private leaveLookout = () => {};

  constructor(
    private readonly services: ImageRecognitionServices,
    private readonly surroundings: Surroundings,
  ) {
    super({ type: "ImageRecognitionIdle", isPageVisible: false, canFollowUp: false, description: "" });
    const { camera, sounds, assistant, lookout } = services;
    const { tab, pages, platform } = surroundings;
    this.photo = new PhotoConversation(assistant, lookout.id, owner);
    this.wait = new AnswerWait(tab);
    this.photoTaker = new PhotoTaker({ camera, sounds, files: platform.files }, owner);
    this.notices = new NoticePages(assistant.userAgent, pages, platform.screenReader);
  }

  override open() {
    log("初始化");
    this.keep(
      whileShown(this.surroundings.tab.shown, () => {
        this.add({ type: "ImagePageVisibilityChanged", isVisible: true });
        return () => this.add({ type: "ImagePageVisibilityChanged", isVisible: false });
      }),
    );
  }

  override close() {
    this.leaveLookout();
    this.stopFollowingReply();
    this.endWork();
    super.close();
  }

  protected handle(event: ImageRecognitionEvent) {
    switch (event.type) {
      case "CaptureRequested":
        print(() => `📸 [TIMING] _onTapViewfinder: ${Date.now()}`);
        return this.capture();
      case "AutoCaptureRequested":
        return this.captureWhenReady(event.question);
      case "RecordingStarted":
        return this.startRecording(event.intent);
      case "RecordingPointerMoved":
        return this.pointerMoved(Math.hypot(event.x, event.y));
      case "RecordingEnded":
        return this.endRecording(false);
      case "RecordingCancelled":
        return this.endRecording(true);
      case "HoldHintRequested":
        return this.mayBeInterrupted ? this.say(translateKey("A00163")) : this.refuse("点击");
      case "WaitCancelled":
        return this.cancelWait();
      case "ImagePageVisibilityChanged":
        return event.isVisible ? this.show() : this.hide();
    }
  }

  private change(change: ImageRecognitionChange) {
    const { isPageVisible, canFollowUp, description } = this.state;
    this.emit({ isPageVisible, canFollowUp, description, ...change });
  }

  private get mayBeInterrupted() {
    const { state } = this;
    return (
      state.isPageVisible &&
      (state.type === "ImageRecognitionIdle" ||
        (state.type === "ImageRecognitionDescribing" && !isWaitingForText(state)))
    );
  }

  private get userAgent() {
    return this.services.assistant.userAgent;
  }

  private get isTelling() {
    return this.state.type === "ImageRecognitionError";
  }

  /** Whatever this page reads makes room; a journey's guidance goes on. */
  private say(text: string) {
    void this.userAgent.stopAll();
    this.userAgent.speakText(text);
  }

  private refuse(what: string) {
    log(`当前状态不可中断，忽略${what}`);
    // While the user speaks, the word would get into their question.
    if (this.wait.isOn && this.state.type !== "ImageRecognitionRecording") askToWait(this.surroundings.announcer);
  }

  /** Whatever was under way is over, and silent. The user stays here until the first word of the answer. */
  private beginWork() {
    void this.userAgent.stopAll();
    this.endWork();
    this.stopFollowingReply();
    this.work = new AbortController();
    this.wait.begin();
    return this.work.signal;
  }

  private endWork() {
    this.work.abort();
    void this.question?.cancel();
    this.question = undefined;
    this.endComfort();
    // An answer that has begun still comes, so that it stands complete in the conversation.
    if (this.wait.isOn) this.photo.interrupt();
    this.wait.end();
  }

  /** Until the agent does so while its answer is on its way. */
  private comfort() {
    this.waitingSince = performance.now();
    this.endComfort = comfortWhileWaiting((word) => this.userAgent.comfort(word));
  }

  private backToIdle(change: { isPageVisible?: boolean } = {}) {
    // First: a link that waits for the lock leads away at once, and hides the page.
    this.endWork();
    const canFollowUp = this.state.canFollowUp && this.photo.isOpen;
    const description = canFollowUp ? this.state.description : "";
    this.change({ type: "ImageRecognitionIdle", canFollowUp, description, ...change });
  }

  private cancelWait() {
    if (!this.wait.isOn) return;
    log("用户取消等待");
    this.backToIdle();
    this.surroundings.announcer.announce("已取消");
  }

  private async captureWhenReady(question: string | undefined) {
    log(() => `自动拍照，question: ${printed(question)}`);
    if (await this.isCameraForbidden()) return this.askForCamera();
    if (await this.photoTaker.whenCameraIsReady()) return this.capture(question);
    if (this.mayBeInterrupted) this.say(translateKey("A00126"));
  }

  /** The tab itself asks for the camera when it is first opened. */
  private async isCameraForbidden() {
    const isForbidden = async () =>
      (await this.surroundings.platform.permissions.status("camera").catch(() => "denied")) !== "granted";
    if (!(await isForbidden())) return false;
    await delay(timeToAsk);
    return this.mayBeInterrupted && isForbidden();
  }

  private async askForCamera() {
    log("相机权限未授予，发出权限请求状态");
    const text = translateKey("A00211", { permission: "相机权限", action: "拍摄" });
    void this.userAgent.stopAll();
    if (!this.surroundings.platform.screenReader.isOn) this.userAgent.speakText(text, true);
    await this.notices.askFor("camera");
  }

  private async capture(question = "") {
    if (!this.mayBeInterrupted) return this.refuse("拍照");
    log("开始拍照");
    const signal = this.beginWork();
    this.comfort();
    this.change({ type: "ImageRecognitionCapturing", canFollowUp: false, description: "" });
    await this.look(await this.takePhoto(signal), question, signal);
  }

  private takePhoto(signal: AbortSignal) {
    void this.services.vibration.mediumImpactFeedback();
    return this.photoTaker.captureWithRetries(signal);
  }

  /** Has a photo described, or says that there is none. */
  private async look(photo: string | undefined, question: string, signal: AbortSignal) {
    const isSent =
      photo !== undefined && !signal.aborted && (await this.photo.look(photo, question, this.waitingSince));
    if (!isSent) await this.photoTaker.discard(photo);
    if (signal.aborted) return;
    // From here on the agent has words of its own for who waits.
    this.endComfort();
    if (photo === undefined) this.giveUp("拍照失败", "A00126");
    else if (!isSent) this.giveUp("Look 命令发送失败，回退到 Idle", "A00127");
    // The answer may have begun already.
    else if (this.state.type === "ImageRecognitionCapturing") this.change({ type: "ImageRecognitionDescribing" });
  }

  private giveUp(reason: string, messageKey: TextKey) {
    log(reason);
    this.backToIdle();
    this.say(translateKey(messageKey));
  }

  private async startRecording(intent: RecordingIntent) {
    if (!this.mayBeInterrupted) return this.refuse("录音");
    this.isFingerDown = true;
    const status = await this.surroundings.platform.permissions.request("microphone").catch(() => "denied");
    if (!this.mayBeInterrupted) return;
    if (status !== "granted") return this.askForMicrophone();
    // Whoever was just asked has let go to answer.
    if (!this.isFingerDown) return this.say(translateKey("A00163"));

    log(() => `开始录音，意图: ${intent}`);
    const signal = this.beginWork();
    this.change({ type: "ImageRecognitionRecording", intent, isInCancelZone: false });
    await this.hearQuestion(intent, signal);
  }

  private async hearQuestion(intent: RecordingIntent, signal: AbortSignal) {
    const { vibration } = this.services;
    // The vibration says "speak": not before the phone listens.
    const question = new SpokenQuestion(this.userAgent, () => void vibration.mediumImpactFeedback(), owner);
    this.question = question;
    const photo = question.released.then(() => (intent === "look" ? this.takePhoto(signal) : undefined));
    question.start();
    const text = await this.understood(question, signal);
    if (!text) return void photo.then((path) => this.photoTaker.discard(path));
    log(() => `语音识别成功: ${text}`);
    const canFollowUp = intent === "more" && this.state.canFollowUp;
    this.change({ type: "ImageRecognitionDescribing", canFollowUp, description: "" });
    if (intent === "look") await this.look(await photo, text, signal);
    else {
      const isSent = await this.photo.askMore(text, this.waitingSince);
      if (signal.aborted) return;
      this.endComfort();
      if (!isSent) this.giveUp("More 命令发送失败，回退到 Idle", "A00127");
    }
  }

  /** Nothing when the question ends here: the user has been told why. */
  private async understood(question: SpokenQuestion, signal: AbortSignal) {
    try {
      const text = await question.heard;
      if (signal.aborted) return undefined;
      this.question = undefined;
      if (text === undefined) {
        // A call has taken the microphone, and what was said with it.
        this.backToIdle();
        this.say("提问中断了，请再问一次");
      }
      if (text === "") this.giveUp("语音文本为空，提示重录", "A00165");
      return text;
    } catch (error) {
      if (signal.aborted) return undefined;
      this.question = undefined;
      const failure = toAppException(error);
      await this.fail(failure.type === "unknownException" ? "语音识别失败" : userMessageForException(failure));
      return undefined;
    }
  }

  private async askForMicrophone() {
    log("麦克风权限未授予，发出权限请求状态");
    await this.notices.askForMicrophone();
  }

  private pointerMoved(distance: number) {
    const { state } = this;
    if (state.type !== "ImageRecognitionRecording") return;
    const isInCancelZone = distance > cancelDistance;
    if (isInCancelZone === state.isInCancelZone) return;
    log(isInCancelZone ? "进入取消区域，震动提示" : "离开取消区域，恢复录音");
    void this.services.vibration.mediumImpactFeedback();
    this.emit({ ...state, isInCancelZone });
  }

  private async endRecording(isCancelled: boolean) {
    this.isFingerDown = false;
    const { state, question } = this;
    if (state.type !== "ImageRecognitionRecording") return log("非录音状态，忽略");
    if (isCancelled || state.isInCancelZone) {
      log("录音已取消");
      this.backToIdle();
      return this.surroundings.announcer.announce(translateKey("A00146"));
    }
    log("结束录音，进入语音识别");
    void this.services.vibration.lightImpactFeedback();
    this.change({ type: "ImageRecognitionRecognizingSpeech", intent: state.intent });
    this.comfort();
    await question?.finish();
  }

  private show() {
    log("页面可见性: true");
    this.leaveLookout();
    this.leaveLookout = this.services.lookout.registerLookoutDelegate(this);
    if (this.state.canFollowUp && !this.photo.isOpen) this.backToIdle({ isPageVisible: true });
    else this.emit({ ...this.state, isPageVisible: true });
    if (this.cutOff) this.say(`刚才的${this.cutOff}`);
    this.cutOff = undefined;
  }

  private hide() {
    log("页面可见性: false");
    // A page can't be left meanwhile: the app itself was.
    const { type, canFollowUp } = this.state;
    const isAsking = canFollowUp || /Recording|RecognizingSpeech/.test(type);
    if (this.wait.isOn) this.cutOff = isAsking ? "提问中断了，请再问一次" : "识别中断了，请重新拍照";
    // How the answer goes on is heard where the link leads.
    if (!this.wait.isGivingWay) {
      this.leaveLookout();
      // What is read while nothing is under way may be for whoever passes by; of an error the user is being told.
      if (this.state.type !== "ImageRecognitionIdle" && !this.isTelling) void this.userAgent.stopAll();
    }
    // The page that tells of the error still lies over this one.
    if (this.isTelling) this.emit({ ...this.state, isPageVisible: false });
    else this.backToIdle({ isPageVisible: false });
  }

  onAgentReplyMessage(reply: AgentMessage) {
    log("收到描述");
    this.endComfort();
    const { type } = this.state;
    if (!this.wait.isOn || (type !== "ImageRecognitionCapturing" && type !== "ImageRecognitionDescribing")) {
      return log(() => `当前处于录音链路(${type})，忽略描述事件`);
    }
    this.change({ type: "ImageRecognitionDescribing", description: "" });
    for (const text of reply.chunksSoFar) this.textReceived(text);
    this.stopFollowingReply = reply.stream.add((event) => {
      if (event.type === "text") this.textReceived(event.text);
      else if (isWaitingForText(this.state)) {
        log("空回复，解锁并回到 Idle");
        // Not called off: the agent still says why there was no answer.
        this.wait.endWithAnswer();
        this.backToIdle();
      }
    });
  }

  private textReceived(text: string) {
    const { state } = this;
    if (isWaitingForText(state)) {
      if (text.trim() === "") return;
      log("首次收到流式文本，解锁");
      this.emit({ ...state, description: text, canFollowUp: this.photo.isOpen });
      this.wait.endWithAnswer();
    } else if (state.description !== "") {
      this.emit({ ...state, description: state.description + text });
    }
  }

  /** Also called when the user has silenced the answer. */
  onAgentTtsComplete() {
    log("TTS 播报完成");
    const { state } = this;
    if (state.type !== "ImageRecognitionDescribing" || isWaitingForText(state)) return;
    void this.services.usage.recordFeatureUsage();
    this.backToIdle();
  }

  onAgentException(error: AppException) {
    // A link has led away from the answer, and this was the last of it.
    if (!this.state.isPageVisible) this.leaveLookout();
    void this.fail(userMessageForException(error));
  }

  onAgentTaskEnded(taskId: string, reason: TaskEndReason) {
    log(() => `收到任务结束通知: ${taskId}, 原因: ${reason}`);
    if (!this.photo.taskEnded(taskId)) return log("不是自己的任务，忽略");
    if (!this.state.isPageVisible) this.leaveLookout();
    const { state } = this;
    // Also an answer that was called off before its first word.
    if (state.type === "ImageRecognitionIdle" || isWaitingForText(state)) this.backToIdle();
    else if (state.type === "ImageRecognitionDescribing") this.emit({ ...state, canFollowUp: false });
  }

  /** Says it once, and waits until the user has gone on. */
  private async fail(message: string) {
    log(() => `错误: ${message}`);
    if (this.isTelling) return;
    this.wait.end();
    this.endWork();
    this.change({ type: "ImageRecognitionError" });
    await this.notices.tellFailure(message);
    log("从错误返回");
    if (this.isTelling) this.backToIdle();
  }
}
