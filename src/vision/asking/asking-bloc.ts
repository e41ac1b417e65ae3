import type { Assistant } from "../../agents/assistant.ts";
import type { Announcer } from "../../core/announcer.ts";
import { toAppException, userMessageForException, type AppException } from "../../core/app-exception.ts";
import { Bloc } from "../../core/bloc.ts";
import type { FeatureUsage } from "../../core/feature-usage.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { PageOpener } from "../../core/page-route.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { whileShown } from "../../core/shown.ts";
import type { Platform } from "../../platform/platform.ts";
import { comfortWhileWaiting } from "../../speech/output/comfort-words.ts";
import type { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { Tab } from "../../ui/tabs/tab-page.ts";
import { NoticePages } from "../../agents/speaking/notice-pages.ts";
import { SpokenQuestion } from "../../agents/speaking/spoken-question.ts";
import type { AskingEvent, AskingPhase, AskingState } from "./asking-state.ts";

export type AskingServices = {
  readonly assistant: Assistant;
  readonly vibration: VibrateService;
  readonly usage: FeatureUsage;
};

export type AskingSurroundings = {
  readonly tab: Pick<Tab, "shown" | "lock" | "unlock">;
  readonly pages: PageOpener;
  readonly announcer: Announcer;
  readonly platform: Pick<Platform, "permissions" | "files" | "screenReader" | "audioSession">;
};

/** A picture that is held to ask a question, which holds until the next one. What is done with it is each page's own. */
export abstract class AskingBloc extends Bloc<AskingEvent, AskingState> {
  /** Each way out aborts it, and whoever works for the user sees that after each wait. */
  private work = new AbortController();
  private question: SpokenQuestion | undefined;
  private isHeld = false;
  private isLocked = false;
  /** When the button was let go. */
  private saidAt = 0;
  private endComfort = () => {};
  /** What the user waited for when the app was left. */
  private cutOff: "提问中断了，请再问一次" | "识别中断了，请再试一次" | undefined;
  private readonly notices: NoticePages;

  constructor(
    private readonly asking: AskingServices,
    protected readonly surroundings: AskingSurroundings,
    private readonly names: { readonly bloc: string; readonly page: string },
    /** Farther away than this, in CSS pixels, letting go cancels. */
    private readonly cancelDistance = 50,
  ) {
    super({ type: "Idle", isPageVisible: false, prompt: undefined });
    const { pages, platform } = surroundings;
    this.notices = new NoticePages(asking.assistant.userAgent, pages, platform.screenReader);
  }

  /** Whether a tap or a question may take the place of what is under way. */
  protected abstract readonly isInterruptible: boolean;
  protected abstract tapped(): void | Promise<void>;
  /** A new question was understood. The user waits since they have said it. */
  protected abstract asked(prompt: string, waitingSince?: number): void | Promise<void>;
  /** Nobody waits any more for what the agent does. */
  protected abstract callOff(): void;

  override open() {
    this.keep(
      whileShown(this.surroundings.tab.shown, () => {
        this.add({ type: "PageVisibilityChanged", isVisible: true });
        return () => this.add({ type: "PageVisibilityChanged", isVisible: false });
      }),
    );
  }

  override close() {
    this.endWork();
    super.close();
  }

  protected handle(event: AskingEvent) {
    switch (event.type) {
      case "PageVisibilityChanged":
        return event.isVisible ? this.show() : this.hide();
      case "Tapped":
        return this.tapped();
      case "HoldHintRequested":
        return this.isInterruptible ? this.say(translateKey("A00163")) : this.refuse("点击");
      case "QuestionTyped":
        return this.typed(event.text.trim());
      case "BackPressed":
        return this.cancelWait();
      case "LongPressStarted":
        return this.startRecording();
      case "LongPressMoved":
        return this.pointerMoved(Math.hypot(event.x, event.y));
      case "LongPressEnded":
        return this.endRecording(event.isCancelled);
    }
  }

  protected get userAgent() {
    return this.asking.assistant.userAgent;
  }

  private get isTelling() {
    return this.state.type === "Error";
  }

  protected log(line: string | (() => string)) {
    print(() => `${this.names.bloc}: ${typeof line === "string" ? line : line()}`);
  }

  protected change(phase: AskingPhase, more: Partial<Pick<AskingState, "isPageVisible" | "prompt">> = {}) {
    const { isPageVisible, prompt } = this.state;
    this.emit({ isPageVisible, prompt, ...more, ...phase });
  }

  /** Whatever this page reads makes room; a journey's guidance goes on. */
  protected say(text: string) {
    void this.userAgent.stopAll();
    this.userAgent.speakText(text);
  }

  protected refuse(what: string) {
    const { type } = this.state;
    this.log(`当前状态为 ${type}，忽略${what}事件`);
    // While the user speaks, the word would get into their question.
    if (this.isLocked && type !== "Recording") askToWait(this.surroundings.announcer);
  }

  /** Keeps the user on the page. */
  protected lock() {
    if (this.isLocked) return;
    this.isLocked = true;
    this.surroundings.tab.lock(this.names.page);
  }

  protected unlock() {
    if (!this.isLocked) return;
    this.isLocked = false;
    this.surroundings.tab.unlock(this.names.page);
  }

  /** Whatever was under way is over, and silent. */
  protected beginWork() {
    void this.userAgent.stopAll();
    this.endWork();
    this.work = new AbortController();
    return this.work.signal;
  }

  protected endWork() {
    this.work.abort();
    // What is read while nothing is under way may be for whoever passes by.
    if (this.state.type !== "Idle") void this.userAgent.stopAll();
    void this.question?.cancel();
    this.question = undefined;
    this.endComfort();
    this.callOff();
    this.unlock();
  }

  protected countUse() {
    void this.asking.usage.recordFeatureUsage();
  }

  private typed(question: string) {
    if (question === "") return this.log("文本为空，忽略提交");
    return this.isInterruptible ? this.asked(question) : this.refuse("提交");
  }

  private async startRecording() {
    if (!this.isInterruptible) return this.refuse("长按开始");
    this.isHeld = true;
    const signal = this.beginWork();
    this.change({ type: "Idle" });
    const status = await this.surroundings.platform.permissions.request("microphone").catch(() => "denied");
    if (signal.aborted) return;
    if (status !== "granted") return this.notices.askForMicrophone();
    // Whoever was just asked has let go to answer.
    if (!this.isHeld) return this.say(translateKey("A00163"));

    this.lock();
    this.change({ type: "Recording", isCancelling: false });
    // The vibration says "speak": not before the phone listens.
    const speak = () => void this.asking.vibration.mediumImpactFeedback();
    const question = (this.question = new SpokenQuestion(this.userAgent, speak, this.names.bloc));
    question.start();
    await this.hear(question, signal);
  }

  private async hear(question: SpokenQuestion, signal: AbortSignal) {
    try {
      const text = await question.heard;
      if (signal.aborted) return;
      this.endComfort();
      this.question = undefined;
      this.unlock();
      if (!text) {
        this.change({ type: "Idle" });
        // A call has taken the microphone, and what was said with it.
        this.say(text === undefined ? "提问中断了，请再问一次" : translateKey("A00165"));
        return;
      }
      this.log(`语音识别成功: ${text}`);
      await this.asked(text, this.saidAt);
    } catch (error) {
      if (!signal.aborted) await this.fail(toAppException(error));
    }
  }

  /** Until the returned way to stop is taken. */
  protected comfort(waitingSince: number) {
    return comfortWhileWaiting((word) => this.userAgent.comfort(word), undefined, waitingSince);
  }

  private pointerMoved(distance: number) {
    const { state } = this;
    if (state.type !== "Recording") return;
    const isCancelling = distance > this.cancelDistance;
    if (isCancelling === state.isCancelling) return;
    void this.asking.vibration.mediumImpactFeedback();
    this.emit({ ...state, isCancelling });
  }

  private async endRecording(isCancelled: boolean) {
    this.isHeld = false;
    const { state, question } = this;
    if (state.type !== "Recording") return this.log(`当前状态为 ${state.type}，忽略长按结束事件`);
    if (isCancelled || state.isCancelling) {
      this.endWork();
      this.change({ type: "Idle" });
      return this.surroundings.announcer.announce(translateKey("A00146"));
    }
    void this.asking.vibration.lightImpactFeedback();
    this.change({ type: "Recognizing" });
    this.saidAt = performance.now();
    this.endComfort = this.comfort(this.saidAt);
    await question?.finish();
  }

  protected cancelWait(): void | Promise<void> {
    if (!this.isLocked) return;
    this.log("用户取消等待");
    this.endWork();
    this.change({ type: "Idle" });
    this.surroundings.announcer.announce("已取消");
  }

  private show() {
    this.emit({ ...this.state, isPageVisible: true });
    if (this.cutOff) this.say(`刚才的${this.cutOff}`);
    this.cutOff = undefined;
  }

  /** Nothing goes on behind a page that nobody sees. */
  protected hide(): void | Promise<void> {
    const { type } = this.state;
    // A page can't be left meanwhile: the app itself was.
    if (this.isLocked) {
      const isAsking = type === "Recording" || type === "Recognizing";
      this.cutOff = isAsking ? "提问中断了，请再问一次" : "识别中断了，请再试一次";
    }
    // The page that tells of the error still lies over this one.
    if (this.isTelling) return this.emit({ ...this.state, isPageVisible: false });
    this.endWork();
    this.change({ type: "Idle" }, { isPageVisible: false });
  }

  /** Says it once, and waits until the user has gone on. */
  protected async fail(error: AppException) {
    this.log(() => `发生错误: ${printed(error)}`);
    if (this.isTelling) return;
    this.endWork();
    this.change({ type: "Error", error });
    await this.notices.tellFailure(userMessageForException(error));
    this.log("从错误状态返回到 Idle 状态");
    if (this.isTelling) this.change({ type: "Idle" });
  }
}
