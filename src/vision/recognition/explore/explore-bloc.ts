import type { TaskEndReason } from "../../../agents/commands/agent-task.ts";
import type { AgentMessage } from "../../../conversations/messages/agent-message.ts";
import { makeDeviceException, makeServiceException, type AppException } from "../../../core/app-exception.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { whileShown } from "../../../core/shown.ts";
import { PhotoCaptureConfig } from "../../camera/photo-options.ts";
import type { LookoutAgentDelegate } from "../../lookout/lookout-agent.ts";
import { PhotoConversation } from "../../asking/photo-conversation.ts";
import { PhotoTaker } from "../../asking/photo-taker.ts";
import { AskingBloc, type AskingSurroundings } from "../../asking/asking-bloc.ts";
import type { PhotoServices } from "../photo-services.ts";

const names = { bloc: "ExploreBloc", page: "explore_screen" };

/** Ask once, and have the same question answered for each photo. */
export class ExploreBloc extends AskingBloc implements LookoutAgentDelegate {
  private readonly photo: PhotoConversation;
  private readonly photoTaker: PhotoTaker;
  /** The question stands in the conversation once, before the first photo that it is about. */
  private isFirstCapture = true;
  private stopFollowingReply = () => {};

  constructor(
    private readonly services: PhotoServices,
    surroundings: AskingSurroundings,
  ) {
    super(services, surroundings, names);
    const { camera, sounds, assistant, lookout } = services;
    this.photo = new PhotoConversation(assistant, lookout.id, names.bloc);
    this.photoTaker = new PhotoTaker({ camera, sounds, files: surroundings.platform.files }, names.bloc, () =>
      PhotoCaptureConfig.getTakePictureOptions(),
    );
  }

  private get isWaiting() {
    return this.state.type === "Interpreting";
  }

  override open() {
    super.open();
    this.keep(whileShown(this.surroundings.tab.shown, () => this.services.lookout.registerLookoutDelegate(this)));
  }

  protected callOff() {
    this.stopFollowingReply();
    // An answer that has begun still comes, so that it stands complete in the conversation.
    if (this.isWaiting) this.photo.interrupt();
  }

  protected asked(prompt: string) {
    this.isFirstCapture = true;
    this.unlock();
    this.change({ type: "Idle" }, { prompt });
    this.say(translateKey("A00164"));
  }

  protected async tapped() {
    if (!this.isInterruptible) return this.refuse("点击");
    const { prompt } = this.state;
    if (!prompt) return this.say(translateKey("A00163"));
    const waitingSince = performance.now();
    const signal = this.beginWork();
    this.lock();
    this.change({ type: "Capturing" });
    void this.services.vibration.lightImpactFeedback();
    const endComfort = this.comfort(waitingSince);
    signal.addEventListener("abort", endComfort);
    const photo = await this.photoTaker.captureWithRetries(signal).finally(endComfort);
    if (signal.aborted) return this.photoTaker.discard(photo);
    if (photo === undefined) return this.fail(makeDeviceException(translateKey("A00122")));
    await this.look(photo, prompt, waitingSince, signal);
  }

  private async look(photo: string, prompt: string, waitingSince: number, signal: AbortSignal) {
    this.change({ type: "Interpreting" });
    const { isFirstCapture } = this;
    this.isFirstCapture = false;
    const isSent = await this.photo.look(photo, prompt, waitingSince, { scene: "manual_explore", isFirstCapture });
    if (isSent) return;
    await this.photoTaker.discard(photo);
    if (!signal.aborted) await this.fail(makeServiceException(translateKey("A00127")));
  }

  onAgentReplyMessage(reply: AgentMessage) {
    if (!this.isWaiting || !this.photo.isAnsweredBy(reply))
      return this.log(`当前状态为 ${this.state.type}，忽略开始说话事件`);
    const textReceived = (text: string) => {
      if (text.trim() === "" || !this.isWaiting) return;
      this.change({ type: "AiSpeaking" });
      this.unlock();
    };
    for (const text of reply.chunksSoFar) textReceived(text);
    this.stopFollowingReply = reply.stream.add((event) => event.type === "text" && textReceived(event.text));
  }

  /** Also called when the user has silenced the answer. */
  onAgentTtsComplete() {
    if (this.state.type !== "AiSpeaking") return this.log(`当前状态为 ${this.state.type}，忽略结束说话事件`);
    this.countUse();
    this.change({ type: "Idle" });
  }

  onAgentException(error: AppException) {
    const { type } = this.state;
    if (type === "Interpreting") void this.fail(error);
    // A page that opens would cut off what has come of the answer. Or it is the answer to a photo that was sent elsewhere.
    return type !== "AiSpeaking" && type !== "Idle";
  }

  onAgentTaskEnded(taskId: string, reason: TaskEndReason) {
    this.log(`收到任务结束通知: ${taskId}, 原因: ${reason}`);
    if (!this.photo.taskEnded(taskId) || !this.isWaiting) return;
    this.unlock();
    this.change({ type: "Idle" });
  }
}
