import type { UserAgent } from "../../agents/speaking/user-agent.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { AiChatState } from "./ai-chat-state.ts";

/** What came longer ago, in milliseconds, is no news any more. */
const freshness = 5 * 60_000;

/** For who left before its first word and is back: as much of the answer as has come, and the rest as it comes. */
export function readUnheardAnswer(userAgent: UserAgent, { messages, isWaiting }: AiChatState) {
  const latest = messages.at(-1)?.message;
  if (latest instanceof AgentMessage && Date.now() - Number(latest.id) < freshness)
    userAgent.onUserAgentMessage(latest);
  if (isWaiting) userAgent.speakText(translateKey("A00166"));
}
