import type { Assistant } from "../../agents/assistant.ts";
import { Command } from "../../agents/commands/command.ts";
import { toAppException, userMessageForException, type AppException } from "../../core/app-exception.ts";
import { alwaysShown, type Shown } from "../../core/shown.ts";
import { Bloc } from "../../core/bloc.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { ChatAgent } from "../chat-agent.ts";
import type { ConversationEvent, ConversationManagerV2 } from "../../conversations/conversation-manager-v2.ts";
import { joinResultTexts, type ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { ShownMessage } from "../messages/shown-message.ts";

export type AiChatState = {
  readonly isPageVisible: boolean;
  /** Oldest first. */
  readonly messages: readonly ShownMessage[];
  /** `messages` is all that has been said, not only what is known so far. */
  readonly isLoaded: boolean;
  readonly error?: AppException | undefined;
  /** What stands in the text field. */
  readonly draft: string;
  /** The first word of the answer has not come. */
  readonly isWaiting: boolean;
};

type MessageEvent = Exclude<ConversationEvent, { type: "ConversationSwitched" }>;

export type AiChatEvent =
  | ConversationEvent
  | { type: "PageVisibilityChanged"; isVisible: boolean }
  | { type: "DraftChanged" | "SendTextMessage"; text: string }
  | { type: "ChatErrorOccurred"; error: AppException }
  /** The message leaves the list once it is deleted. Whoever has asked hears whether it is. */
  | { type: "DeleteMessage"; message: ChatMessage; ended: (error?: unknown) => void }
  /** Nobody wants to wait any longer. */
  | { type: "WaitCancelled" };

export type AiChatServices = {
  readonly assistant: Assistant;
  readonly conversations: ConversationManagerV2;
  readonly chatAgent: ChatAgent;
  /** What was typed and not answered, by its conversation: a login that runs out takes the page away, not the words. */
  readonly drafts: Map<string, string>;
};

const shownMessages = 40;

/** The conversation as the user sees it, and what they ask. */
export class AiChatBloc extends Bloc<AiChatEvent, AiChatState> {
  /** What happens in the conversation while its messages are loaded. */
  private early: MessageEvent[] | undefined;
  /** A question that is not in the conversation yet. */
  private sentText = "";
  /** What the user waits for an answer to. */
  private question: Command | undefined;

  constructor(
    private readonly services: AiChatServices,
    private readonly shown: Shown = alwaysShown,
  ) {
    super({ isPageVisible: false, messages: [], isLoaded: false, draft: "", isWaiting: false });
  }

  override open() {
    const { conversations, chatAgent, drafts } = this.services;
    this.emit({ ...this.state, draft: drafts.get(conversations.currentConversation) ?? "" });
    drafts.clear();
    this.keep(conversations.addListener(this.add));
    this.keep(chatAgent.registerDelegate({ onChatError: (error) => this.add({ type: "ChatErrorOccurred", error }) }));
  }

  override close() {
    const { assistant, conversations, drafts } = this.services;
    if (this.state.isPageVisible) void assistant.userAgent.stopAllSpeech();
    const text = this.state.draft || this.questionText;
    if (text) drafts.set(conversations.currentConversation, text);
    super.close();
  }

  protected handle(event: AiChatEvent) {
    switch (event.type) {
      case "PageVisibilityChanged":
        return this.changeVisibility(event.isVisible);
      case "ConversationSwitched":
        return this.switchConversation();
      case "DraftChanged":
        return this.emit({ ...this.state, draft: event.text });
      case "SendTextMessage":
        return this.send(event.text.trim());
      case "ChatErrorOccurred":
        return this.fail(event.error);
      case "DeleteMessage":
        return this.services.conversations.deleteMessageById(event.message.id).then(() => event.ended(), event.ended);
      case "WaitCancelled":
        return this.cancelWait();
      default:
        if (this.early) this.early.push(event);
        else if (this.state.isLoaded) this.follow(event);
    }
  }

  private changeVisibility(isPageVisible: boolean) {
    if (isPageVisible === this.state.isPageVisible) return;
    print(() => `AiChatBloc: 页面可见性变化: ${isPageVisible}`);
    this.emit({ ...this.state, isPageVisible });
    if (!isPageVisible) void this.services.assistant.userAgent.stopAllSpeech();
    else if (!this.state.isLoaded && !this.early) void this.loadInitialMessages();
  }

  private switchConversation() {
    const { isPageVisible } = this.state;
    this.early = undefined;
    this.sentText = "";
    this.question = undefined;
    this.emit({ isPageVisible, messages: [], isLoaded: false, draft: "", isWaiting: false });
    if (isPageVisible) void this.loadInitialMessages();
  }

  /** Not before the page is first shown: the database takes its time to open. */
  private async loadInitialMessages() {
    print("AiChatBloc: 开始加载初始消息");
    const early: MessageEvent[] = (this.early = []);
    this.emit({ ...this.state, error: undefined });
    let messages: readonly ChatMessage[] = [];
    let failure: unknown;
    try {
      messages = await this.services.conversations.loadMessages(shownMessages);
    } catch (error) {
      failure = error;
    }
    // Another user's messages are wanted by now.
    if (this.early !== early) return;
    this.early = undefined;
    const isLoaded = failure === undefined;
    this.emit({ ...this.state, messages: messages.map((message) => ({ message, parts: message.parts })), isLoaded });
    for (const event of early) this.follow(event);
    if (isLoaded) print(() => `AiChatBloc: 初始消息加载完成，共 ${messages.length} 条`);
    else {
      print(() => `AiChatBloc: 加载初始消息失败: ${printed(failure)}`);
      this.fail(toAppException(failure));
    }
  }

  private follow({ type, message, parts }: MessageEvent) {
    if (type === "MessageAdded" && message.role === "user") this.sentText = "";
    if (message.role === "agent" && joinResultTexts({ parts }).trim() !== "") this.endWait();
    const { messages } = this.state;
    const place = messages.findIndex((shown) => shown.message.id === message.id);
    const isRemoved = type === "MessageRemoved";
    if (place < 0 && isRemoved) return;
    const next = isRemoved ? [] : [{ message, parts }];
    this.emit({ ...this.state, messages: messages.toSpliced(place < 0 ? messages.length : place, 1, ...next) });
  }

  private async send(question: string) {
    if (question === "") return;
    const { assistant } = this.services;
    const takesPlace = this.state.isWaiting && !this.hasFirstWord;
    const parameters = { question };
    const command = new Command({ agentId: "ChatAgent", commandId: "/Chat", parameters, shown: this.shown });
    this.question = command;
    this.sentText = question;
    this.emit({ ...this.state, error: undefined, draft: "", isWaiting: true });
    try {
      await assistant.dispatchToAgent(command);
      if (takesPlace && this.question === command)
        assistant.userAgent.speakText("上一个问题不再等回答，先回答新的问题");
    } catch (error) {
      print(() => `AiChatBloc: 处理用户输入失败: ${printed(error)}`);
      this.fail(toAppException(error));
    }
  }

  /** The message itself knows before it has been stored and told. */
  private get hasFirstWord() {
    const latest = this.state.messages.at(-1)?.message;
    return latest?.role === "agent" && joinResultTexts(latest).trim() !== "";
  }

  private get questionText() {
    return this.state.isWaiting ? printed(this.question?.parameters["question"]) : "";
  }

  private endWait() {
    this.question = undefined;
    this.emit({ ...this.state, isWaiting: false });
  }

  /** What was asked stands in the field again, to be changed or sent anew. */
  private cancelWait() {
    if (!this.state.isWaiting) return;
    const draft = this.state.draft || this.questionText;
    this.question?.interrupt();
    this.endWait();
    this.emit({ ...this.state, draft });
    void this.services.assistant.userAgent.stopAllSpeech();
    this.services.assistant.userAgent.speakText("已取消");
  }

  private fail(error: AppException) {
    print(() => `AiChatBloc: 发生错误: ${error.message}`);
    const { userAgent } = this.services.assistant;
    if (this.state.isPageVisible) {
      void userAgent.stopAllSpeech();
      userAgent.speakText(userMessageForException(error));
    }
    // Nobody should have to type a question again that got nowhere.
    this.emit({ ...this.state, error, draft: this.state.draft || this.sentText, isWaiting: false });
    this.sentText = "";
  }
}
