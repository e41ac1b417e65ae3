import type { UserAgent } from "../../agents/speaking/user-agent.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { AiChatState } from "./ai-chat-state.ts";

/** What came longer ago, in milliseconds, is no news any more. */
const freshness = 5 * 60_000;

/** For who left before they had heard the whole answer and is back: the rest of it, as far as it has come and as it comes. */
export function readUnheardAnswer(userAgent: UserAgent, { messages, isWaiting }: AiChatState) {
  // A card's answer waits for its user on the card's own page.
  const waitsHere = ({ message: { delivery } }: AiChatState["messages"][number]) =>
    delivery?.waitsForReturn && delivery.mayBeHeard;
  const unheard = messages.findLast(waitsHere)?.message;
  if (unheard instanceof AgentMessage && Date.now() - Number(unheard.id) < freshness) {
    userAgent.readOn(unheard, "刚才的回答");
  }
  if (isWaiting) userAgent.speakText(translateKey("A00166"));
}
