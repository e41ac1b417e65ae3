import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { MessagePart } from "../../conversations/messages/message-part.ts";
import type { MessageActions } from "./message-actions.ts";

/** A message stays the same while it grows: `parts` is as much of it as is shown. */
export type ShownMessage = { readonly message: ChatMessage; readonly parts: readonly MessagePart[] };

/** What a renderer draws a message from. */
export type RenderedMessage = ShownMessage & {
  readonly actions: MessageActions;
  /** Nobody answers this question any more. */
  readonly isUnanswered?: boolean;
};
