import type { UserAgent } from "../../agents/speaking/user-agent.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { AiChatState } from "./ai-chat-state.ts";

/** Who comes hears first where they are, in milliseconds. */
const arrival = 1000;

/** What the user has not heard because they went elsewhere. They hear it when they are back, unless they ask anew. */
export class MissedAnswers {
  /** A question was lost while nobody was here to hear of it. */
  isQuestionLost = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly userAgent: UserAgent,
    private readonly chat: { readonly state: AiChatState },
  ) {}

  userReturned() {
    this.userLeft();
    this.timer = setTimeout(() => this.tell(), arrival);
  }

  userLeft() {
    clearTimeout(this.timer);
  }

  forget() {
    clearTimeout(this.timer);
    this.isQuestionLost = false;
    for (const message of this.unheard) message.delivery?.markCompleted();
  }

  /** What another page reads, as a card, waits for its user there. */
  private get unheard() {
    const messages = this.chat.state.messages.map(({ message }) => message);
    return messages.filter(({ delivery }) => delivery?.waitsForReturn && delivery.mayBeHeard);
  }

  /** The rest of the answer, as far as it has come and as it comes, and whether it broke off. */
  private tell() {
    const latest = this.unheard.at(-1);
    if (latest instanceof AgentMessage) this.userAgent.readOn(latest, "刚才的回答");
    if (this.chat.state.isWaiting) this.userAgent.speakText(translateKey("A00166"));
    if (this.isQuestionLost) this.userAgent.speakText("刚才的提问中断了，请再问一次");
    this.isQuestionLost = false;
  }
}
