import type { Assistant } from "../../agents/assistant.ts";
import { Command } from "../../agents/commands/command.ts";
import { toAppException, userMessageForException, type AppException } from "../../core/app-exception.ts";
import { alwaysShown, type Shown } from "../../core/shown.ts";
import { Bloc } from "../../core/bloc.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { ChatAgent } from "../chat-agent.ts";
import type { ConversationEvent, ConversationManagerV2 } from "../../conversations/conversation-manager-v2.ts";
import type { ChatMessage } from "../../conversations/messages/chat-message.ts";

/** A message stays the same while it grows: `parts` is as much of it as is shown. */
export type ShownMessage = Pick<MessageEvent, "message" | "parts">;

export type AiChatState = {
  readonly isPageVisible: boolean;
  /** Oldest first. */
  readonly messages: readonly ShownMessage[];
  /** `messages` is all that has been said, not only what is known so far. */
  readonly isLoaded: boolean;
  readonly error?: AppException | undefined;
  /** What stands in the text field. */
  readonly draft: string;
};

type MessageEvent = Exclude<ConversationEvent, { type: "ConversationSwitched" }>;

export type AiChatEvent =
  | ConversationEvent
  | { type: "PageVisibilityChanged"; isVisible: boolean }
  | { type: "DraftChanged" | "SendTextMessage"; text: string }
  | { type: "ChatErrorOccurred"; error: AppException };

export type AiChatServices = {
  readonly assistant: Assistant;
  readonly conversations: ConversationManagerV2;
  readonly chatAgent: ChatAgent;
};

const shownMessages = 40;

/** The conversation as the user sees it, and what they ask. */
export class AiChatBloc extends Bloc<AiChatEvent, AiChatState> {
  /** What happens in the conversation while its messages are loaded. */
  private early: MessageEvent[] | undefined;
  /** A question that is not in the conversation yet. */
  private sentText = "";

  constructor(
    private readonly services: AiChatServices,
    private readonly shown: Shown = alwaysShown,
  ) {
    super({ isPageVisible: false, messages: [], isLoaded: false, draft: "" });
  }

  override open() {
    const { conversations, chatAgent } = this.services;
    this.keep(conversations.addListener(this.add));
    this.keep(chatAgent.registerDelegate({ onChatError: (error) => this.add({ type: "ChatErrorOccurred", error }) }));
  }

  override close() {
    if (this.state.isPageVisible) void this.services.assistant.userAgent.stopAllSpeech();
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
    this.emit({ isPageVisible, messages: [], isLoaded: false, draft: "" });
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
    const { messages } = this.state;
    const place = messages.findIndex((shown) => shown.message.id === message.id);
    const isRemoved = type === "MessageRemoved";
    if (place < 0 && isRemoved) return;
    const next = isRemoved ? [] : [{ message, parts }];
    this.emit({ ...this.state, messages: messages.toSpliced(place < 0 ? messages.length : place, 1, ...next) });
  }

  private async send(question: string) {
    if (question === "") return;
    this.sentText = question;
    this.emit({ ...this.state, error: undefined, draft: "" });
    try {
      await this.services.assistant.dispatchToAgent(
        new Command({ agentId: "ChatAgent", commandId: "/Chat", parameters: { question }, shown: this.shown }),
      );
    } catch (error) {
      print(() => `AiChatBloc: 处理用户输入失败: ${printed(error)}`);
      this.fail(toAppException(error));
    }
  }

  private fail(error: AppException) {
    print(() => `AiChatBloc: 发生错误: ${error.message}`);
    const { userAgent } = this.services.assistant;
    if (this.state.isPageVisible) {
      void userAgent.stopAllSpeech();
      userAgent.speakText(userMessageForException(error));
    }
    // Nobody should have to type a question again that got nowhere.
    this.emit({ ...this.state, error, draft: this.state.draft || this.sentText });
    this.sentText = "";
  }
}
