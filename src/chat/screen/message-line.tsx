import { memo } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { joinResultTexts } from "../../conversations/messages/chat-message.ts";
import type { ShownMessage } from "./ai-chat-bloc.ts";
import { ExpandableMessageText } from "./expandable-message-text.tsx";
import styles from "./ai-chat-screen.module.css";

/** Who said what, to be heard as one. */
export const MessageLine = memo(function MessageLine({
  message,
  parts,
  isUnanswered,
}: ShownMessage & { isUnanswered: boolean }) {
  const isUser = message.role === "user";
  const hasPicture = parts.some(({ kind }) => kind === "image");
  const texts = [joinResultTexts({ parts }).trim(), hasPicture && translateKey(isUser ? "A00063" : "A00064")];
  const text = texts.filter(Boolean).join("\n");
  return (
    <li className={isUser ? styles["question"] : styles["answer"]} aria-hidden={text === "" || undefined}>
      <span className={styles["speaker"]}>{translateKey(isUser ? "A00061" : "A00062")}</span>
      <ExpandableMessageText text={text || "…"} />
      {isUnanswered && <small>（没有回答）</small>}
    </li>
  );
});
