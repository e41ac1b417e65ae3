import {
  agentTextMessage,
  beginAgentArtifactMessage,
  userTextMessage,
} from "../../conversations/messages/new-messages.ts";
import type { ConversationManagerV2 } from "../../conversations/conversation-manager-v2.ts";
import type { DispatchContext } from "../../conversations/dispatch-context.ts";
import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { joinResultTexts } from "../../conversations/messages/chat-message.ts";
import { AppException, makeNetworkException, makeUnknownException } from "../../core/app-exception.ts";
import type { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { waitForNetwork } from "../../core/device/network-connection.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { Connectivity } from "../../platform/connectivity.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { ImageWork } from "../images/image-work.ts";
import { AgentBase } from "../../agents/agent-base.ts";
import { AgentDelegates } from "../../agents/agent-delegates.ts";
import type { AnsweringService } from "../../agents/answers/answer-failure.ts";
import { buildHistory } from "../../agents/answers/build-history.ts";
import type { StreamedAnswers } from "../../agents/answers/streamed-answers.ts";
import type { Assistant } from "../../agents/assistant.ts";
import type { AgentTask, TaskEndReason } from "../../agents/commands/agent-task.ts";
import { CommandResult } from "../../agents/commands/command-result.ts";
import type { Command } from "../../agents/commands/command.ts";
import type { UserAgentDelegate } from "../../agents/speaking/user-agent.ts";
import { buildLookMessage, questionOf, readLookCommand, resolveLookoutScene } from "./lookout-commands.ts";
import type { PhotoCapture } from "./photo-capture.ts";
import type { PhotoPreparation } from "./photo-preparation.ts";

/** Hears how a look goes. Every look ends with the end of its reply's stream, an exception, or the end of its task. */
export interface LookoutAgentDelegate {
  /** An answer begins; its text comes through the message's stream. */
  onAgentReplyMessage(reply: AgentMessage): void;
  onAgentException(error: AppException): void;
  /** No more questions about this photo. A look that is interrupted before its reply has begun ends with this alone. */
  onAgentTaskEnded(taskId: string, reason: TaskEndReason): void;
  /** The latest answer has been read aloud, or silenced. */
  onAgentTtsComplete(): void;
}

type LookoutAgentServices = {
  readonly assistant: Assistant;
  readonly conversations: ConversationManagerV2;
  readonly answers: StreamedAnswers;
  readonly capture: PhotoCapture;
  readonly photos: PhotoPreparation;
  readonly images: ImageWork;
  readonly events: AppEventBusService;
  readonly connectivity: Connectivity;
  readonly files: Files;
};

type Work = {
  readonly task: AgentTask;
  readonly command: Command;
  readonly result: CommandResult;
  readonly context: DispatchContext;
  /** Nobody waits for the answer any more. */
  readonly signal: AbortSignal;
};

const imageService: AnsweringService = {
  path: "v1/image",
  name: "图片解读服务",
  failureCode: "LOOKOUT_INTERPRETATION_SERVICE_FAILED",
  failureText: "A00127",
};

/** What each command interrupts. A question about a photo leaves the photo's own description at work. */
const interruptedBy: Readonly<Record<string, readonly string[]>> = {
  "/Look": ["/Look", "/More", "/Exit"],
  "/More": ["/More"],
  "/Exit": ["/Look"],
};

/** Tells what is on a photo, and answers questions about it until the next photo comes. */
export class LookoutAgent extends AgentBase implements UserAgentDelegate {
  private readonly delegates = new AgentDelegates<LookoutAgentDelegate>("LookoutAgent");
  /** The only one whose reading still matters to the delegates. */
  private latestReply: AgentMessage | undefined;
  /** Milliseconds between two words of comfort for who waits for an answer. */
  private readonly patienceInterval = 3000;
  protected readonly commands = {
    "/Look": (command: Command, context: DispatchContext) => this.look(command, context),
    "/More": (command: Command, context: DispatchContext) => this.more(command, context),
    "/Exit": (command: Command) => this.exit(command),
  };

  constructor(private readonly services: LookoutAgentServices) {
    super("LookoutAgent", "Lookout Agent", ["/Look"]);
  }

  protected override initialise() {
    this.services.assistant.userAgent.addDelegate(this);
    this.services.events.registerTechEventListener(["app_lifecycle_paused"], {
      name: this.id,
      handle: () => this.leaveForeground(),
    });
    print("LookoutAgent: 已注册应用生命周期事件监听");
  }

  override canInterrupt(running: Command, incoming: Command) {
    return interruptedBy[incoming.commandId]?.includes(running.commandId) ?? false;
  }

  /** Returns the way to take leave. */
  registerLookoutDelegate(delegate: LookoutAgentDelegate) {
    this.getReady();
    return this.delegates.register(delegate);
  }

  /** A photo will come soon: it shall not wait for what is loaded when it is first used. */
  private getReady() {
    const { images, conversations } = this.services;
    images.warmUp();
    conversations
      .loadMessages(1)
      .catch((error: unknown) => print(() => `LookoutAgent: 准备对话失败: ${printed(error)}`));
  }

  onUserStartedTyping() {
    print("LookoutAgent: 用户开始输入，打断所有正在执行的命令");
    this.interruptAllCommands();
  }

  onTtsStarted(text: string) {
    print(() => `LookoutAgent: TTS开始播放: ${text}`);
  }

  onTtsCompleted(text: string) {
    print(() => `LookoutAgent: TTS播放完成: ${text}`);
  }

  override onAppExit() {
    print("LookoutAgent: 应用即将退出，开始清理工作");
    this.endAllWork();
  }

  private leaveForeground() {
    print("LookoutAgent: 收到应用切到后台事件");
    if (this.runningCommands.length === 0) {
      print("LookoutAgent: 无活跃任务和运行命令，忽略");
      return;
    }
    print("LookoutAgent: 处理应用暂停");
    void this.services.assistant.userAgent.stopAllSpeech();
    this.interruptAllCommands();
  }

  private look(command: Command, context: DispatchContext) {
    this.fallSilent();
    for (const taskId of [...this.tasks.keys()]) this.endTask(taskId, "interrupted");
    const result = CommandResult.inProgress();
    result.tasks.push(this.startAgentTask(command, (task) => this.runLookTask(task, result, context)));
    return result;
  }

  private more(command: Command, context: DispatchContext) {
    const task = this.tasks.get(command.taskId);
    if (!task) return CommandResult.error(`没有任务: ${command.taskId}`);
    if (questionOf(command) === "") return CommandResult.error("问题不能为空");
    this.fallSilent();
    const result = CommandResult.inProgress();
    void this.keepRunning(command, this.askFollowUp(task, command, result, context));
    return result;
  }

  private exit({ taskId }: Command) {
    const task = this.tasks.get(taskId);
    if (!task) return CommandResult.error(`没有任务: ${taskId}`);
    this.fallSilent();
    task.metadata["completed"] = true;
    this.finishTask(taskId, "completed");
    return CommandResult.ok();
  }

  /** The answer before may have come long ago and still be read aloud. */
  private fallSilent() {
    this.latestReply = undefined;
    void this.services.assistant.userAgent.stopAll();
  }

  private endTask(taskId: string, reason: TaskEndReason) {
    this.finishTask(taskId, reason);
    this.delegates.tell((delegate) => delegate.onAgentTaskEnded(taskId, reason));
  }

  private async runLookTask(task: AgentTask, result: CommandResult, context: DispatchContext) {
    const { command } = task;
    const signal = AbortSignal.any([command.signal, task.signal]);
    const work: Work = { task, command, result, context, signal };
    try {
      const { question, scene, image } = readLookCommand(command);
      const { capture, photos } = this.services;
      const path = await photos.filePhoto(image ?? (await capture.captureWithRetries(signal)));
      if (signal.aborted) await this.services.files.delete(path);
      signal.throwIfAborted();
      const [picture] = await Promise.all([
        photos.makeRecognitionImage(path).then((made) => photos.encodeImageBase64(made)),
        this.showInConversation(path, work),
        this.requireNetwork(),
      ]);
      const content = [
        // The service takes no empty text.
        { type: "text", text: question || " " },
        { type: "image_url", image_url: { url: `data:image/jpeg;base64,${picture}` } },
      ];
      await this.answer({ scene, user_prompt: { role: "user", content } }, work);
    } catch (error) {
      this.failed(error, "图片解读失败", work);
    }
    // There is nothing to ask about a photo that nothing was said about.
    const isAnswered = task.messages.some((message) => message.role === "agent" && joinResultTexts(message) !== "");
    if (!isAnswered && !task.signal.aborted) this.endTask(task.id, signal.aborted ? "userCancel" : "error");
  }

  private async askFollowUp(task: AgentTask, command: Command, result: CommandResult, context: DispatchContext) {
    const signal = AbortSignal.any([command.signal, task.signal]);
    const work: Work = { task, command, result, context, signal };
    try {
      await this.requireNetwork();
      signal.throwIfAborted();
      const question = questionOf(command);
      const earlier = task.messages.filter(({ withdrawn }) => !withdrawn);
      const asked = command.referencedMessage ?? userTextMessage(question);
      task.messages.push(asked);
      if (!command.referencedMessage) await this.services.assistant.addHumanMessage(asked, this);
      const history = await buildHistory(earlier, 0, this.services.files);
      print(() => `获取到${history.length}条历史消息`);
      const scene = resolveLookoutScene(command);
      await this.answer({ scene, history, user_prompt: { role: "user", content: question } }, work);
    } catch (error) {
      this.failed(error, "图片追问失败", work);
    }
  }

  private async requireNetwork() {
    if (await waitForNetwork(this.services.connectivity)) return;
    throw makeNetworkException(translateKey("A00161"), "NETWORK_NOT_CONNECTED", { detail: "网络未连接" });
  }

  private async showInConversation(path: string, { task: { messages }, command }: Work) {
    const { assistant } = this.services;
    const { question, scene, opensExploration } = readLookCommand(command);
    if (command.referencedMessage) {
      const photo = beginAgentArtifactMessage([path]);
      messages.push(command.referencedMessage, photo);
      await assistant.sendAgentMessage(photo, this);
      return;
    }
    const said = opensExploration && question ? [userTextMessage(question)] : [];
    const shown = [...said, buildLookMessage(scene, question, path)];
    messages.push(...shown);
    // At once, so that no change of the user comes between them.
    await Promise.all(shown.map((message) => assistant.addHumanMessage(message, this)));
  }

  /** Lets the service answer in the conversation. What has come of the answer stays there when the rest fails. */
  private async answer(request: Readonly<Record<string, unknown>>, { task, command, result, context, signal }: Work) {
    const { assistant, answers } = this.services;
    signal.throwIfAborted();
    const reply = agentTextMessage();
    reply.startStreaming();
    this.latestReply = reply;
    let patience: ReturnType<typeof setInterval> | undefined;
    const didRead = () => {
      // Who silences the app while it waits wants to hear nothing of the waiting, either.
      clearInterval(patience);
      if (reply === this.latestReply) this.delegates.tell((delegate) => delegate.onAgentTtsComplete());
      else print("LookoutAgent: 忽略旧消息的TTS完成回调");
    };
    try {
      await assistant.sendAgentMessage(reply, this, { didRead });
      task.messages.push(reply);
      this.delegates.tell((delegate) => delegate.onAgentReplyMessage(reply));
      patience = setInterval(() => {
        if (joinResultTexts(reply) === "") assistant.userAgent.speakText(translateKey("A00166"));
      }, this.patienceInterval);
      const session = context.variables["sessionId"] || "default_session";
      const body = { kestrova_revision: "1", session, ...request };
      const { length } = await answers.receive({ service: imageService, body, reply, signal });
      print(() => `Lookout流处理完成，总长度: ${length}`);
      result.markOk();
    } catch (error) {
      // The user has deleted it while it came.
      if (reply.withdrawn) command.interrupt();
      throw error;
    } finally {
      clearInterval(patience);
      task.metadata["responseLength"] = joinResultTexts(reply).length;
      await assistant.endReply(reply);
    }
  }

  private failed(error: unknown, what: string, { task, command, result, signal }: Work) {
    if (signal.aborted) {
      print(command === task.command ? "LookoutAgent: Lookout命令被中断" : "Lookout追问命令被中断");
      result.markInterrupted();
      return;
    }
    print(() => `LookoutAgent: Lookout任务执行异常: ${printed(error)}`);
    const failure = error instanceof AppException ? error : unknownFailure(error);
    task.metadata["error"] = failure.detail ?? failure.message;
    const hasNoPhoto = failure.type === "deviceException" || failure.type === "storageException";
    const isOffline = failure.code === "NETWORK_NOT_CONNECTED";
    result.markFailed(hasNoPhoto ? "拍照失败" : isOffline ? `网络未连接，${what}` : what);
    this.notifyLookoutError(failure);
  }

  private notifyLookoutError(error: AppException) {
    this.delegates.tell((delegate) => delegate.onAgentException(error));
  }
}

function unknownFailure(error: unknown) {
  const [code, detail] = ["UNKNOWN_APP_EXCEPTION", String(error)];
  return makeUnknownException(translateKey("A00127"), { code, detail, underlying: error });
}
