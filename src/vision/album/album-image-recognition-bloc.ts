import { makeDeviceException, makeServiceException } from "../../core/app-exception.ts";
import type { Shown } from "../../core/shown.ts";
import { AskingBloc, type AskingServices, type AskingSurroundings } from "../asking/asking-bloc.ts";
import { PhotoConversation } from "../asking/photo-conversation.ts";
import type { LookoutAgent } from "../lookout/lookout-agent.ts";
import type { AlbumPhoto } from "./album-photo.ts";

const names = {
  bloc: "AlbumImageRecognitionBloc",
  page: "album_image_recognition_screen",
  lines: { notRecording: "非录音状态，忽略" },
};
const cancelDistance = 100;
export const unreadablePicture = "这张图片打不开，请换一张试试";

/** Sends one photo with a question, or without: then it is described. The answer is read where the user goes next. */
export class AlbumImageRecognitionBloc extends AskingBloc {
  private readonly conversation: PhotoConversation;

  constructor(
    private readonly services: AskingServices & { readonly lookout: LookoutAgent },
    surroundings: AskingSurroundings,
    private readonly photo: Pick<AlbumPhoto, "copy">,
    private readonly app: Shown,
    /** The photo is on its way. */
    private readonly onDone: () => void,
  ) {
    super(services, surroundings, names, cancelDistance);
    this.conversation = new PhotoConversation(services.assistant, services.lookout.id, names.bloc);
  }

  protected override get isInterruptible() {
    return this.state.type === "Idle";
  }

  protected tapped() {
    return this.isInterruptible ? this.asked("") : this.refuse("直接发送");
  }

  protected async asked(question: string, waitingSince = performance.now()) {
    const signal = this.beginWork();
    this.lock();
    this.change({ type: "Interpreting" });
    // A large photo takes its time.
    const endComfort = this.comfort(waitingSince);
    signal.addEventListener("abort", endComfort);
    const path = await this.photo.copy().catch(() => undefined);
    endComfort();
    if (path === undefined) return signal.aborted ? undefined : this.fail(makeDeviceException(unreadablePicture));
    const isSent = !signal.aborted && (await this.conversation.look(path, question, waitingSince));
    const { files } = this.surroundings.platform;
    if (!isSent && files.exists(path)) await files.delete(path);
    if (signal.aborted) return;
    if (!isSent) return this.fail(makeServiceException("识别失败，请重试"));
    this.log("发送成功，返回上层");
    this.unlock();
    this.change({ type: "Idle" });
    this.countWhenAnswered();
    this.conversation.onCutOff(() => this.tellOnReturn());
    this.onDone();
  }

  /** By then this page has gone. */
  private countWhenAnswered() {
    const leave = this.services.lookout.registerLookoutDelegate({
      onAgentReplyMessage: () => {},
      onAgentTtsComplete: () => {
        leave();
        this.countUse();
      },
      onAgentException: () => {
        leave();
        return false;
      },
      onAgentTaskEnded: () => leave(),
    });
  }

  /** Whoever left the app while the answer was on its way finds no page that could tell them. */
  private tellOnReturn() {
    if (this.app.isShown) return;
    const leave = this.app.onChange(() => {
      leave();
      this.userAgent.speakText("刚才的识别中断了，请再试一次");
    });
  }

  /** Whoever leaves before the photo was taken over wants no answer. */
  protected callOff() {
    if (this.state.type === "Interpreting") this.conversation.interrupt();
  }
}
