import { translateKey } from "../../core/language/translations.ts";
import { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { joinResultTexts, type ChatMessage } from "../../conversations/messages/chat-message.ts";
import { useScreenReader } from "../../ui/behaviours/use-screen-reader.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { textListRoute } from "../../vision/lists/text-list-route.ts";
import { ExpandableMessageText } from "./expandable-message-text.tsx";
import { MessageBubble } from "./message-bubble.tsx";
import styles from "./message-bubble.module.css";
import type { RenderedMessage } from "./shown-message.ts";
import { TypingIndicator } from "./typing-indicator.tsx";

/** Only heard: who sees knows it by side and colour. */
const Speaker = ({ role }: Pick<ChatMessage, "role">) => (
  <span className="visually-hidden">{`${translateKey(role === "user" ? "A00061" : "A00062")} `}</span>
);

/** What was typed, spoken or answered. With a screen reader a tap opens it line by line. */
export function TextMessageRenderer({ message, parts, actions, isUnanswered }: RenderedMessage) {
  const { pages } = useUi();
  const isReaderOn = useScreenReader();
  const text = joinResultTexts({ parts });
  if (text.trim() === "") {
    return message instanceof AgentMessage && message.streaming ? <TypingIndicator /> : null;
  }
  const openLines = () => {
    actions.readByHand(message);
    void pages.open(textListRoute, { lines: text.split("\n"), title: translateKey("A00203") });
  };
  return (
    <MessageBubble message={message} actions={actions} copies={text} onTap={isReaderOn ? openLines : undefined}>
      <Speaker role={message.role} />
      <ExpandableMessageText text={text} isShort={isReaderOn} />
      {isUnanswered && <small>（没有回答）</small>}
    </MessageBubble>
  );
}

/** A message of a kind that this version doesn't know: its text is there all the same. */
export function PlainMessage({ message, parts, actions }: RenderedMessage) {
  const text = joinResultTexts({ parts });
  if (text.trim() === "") return null;
  return (
    <MessageBubble message={message} actions={actions} copies={text}>
      <Speaker role={message.role} />
      {text}
    </MessageBubble>
  );
}

export function SystemTextMessageRenderer(props: RenderedMessage) {
  return (
    <div className={styles["notice"]}>
      <PlainMessage {...props} />
    </div>
  );
}
