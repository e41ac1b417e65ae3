import { useRef, useState, type ReactNode } from "react";
import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { ImagePart } from "../../conversations/messages/message-part.ts";
import { useHoldOrTap } from "../../ui/behaviours/use-hold-or-tap.ts";
import { useScreenReader } from "../../ui/behaviours/use-screen-reader.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { MessageActionBar } from "./message-action-bar.tsx";
import type { MessageActions } from "./message-actions.ts";
import styles from "./message-bubble.module.css";

type MessageBubbleProps = {
  message: ChatMessage;
  actions: MessageActions;
  /** What the bar has to offer beside deleting: the text to copy, or the picture to save. */
  copies?: string;
  saves?: ImagePart;
  /** Without one it is no button. */
  onTap?: (() => void) | undefined;
  /** It says by itself that it can be tapped. */
  isCard?: boolean;
  /** What it is called, unless it is called by its text. */
  label?: string;
  children: ReactNode;
};

const nothing = () => {};

/** One stop for the screen reader. It is tapped for what it says, and held for what can be done with it. */
export function MessageBubble(props: MessageBubbleProps) {
  const { message, actions, copies, saves, onTap, isCard, label, children } = props;
  const { assets } = useUi().platform;
  const isReaderOn = useScreenReader();
  const bubble = useRef<HTMLDivElement>(null);
  const [isBarOpen, setBarOpen] = useState(false);
  const openBar = () => setBarOpen(true);
  const press = useHoldOrTap({
    onTap: onTap ?? nothing,
    onHoldStart: openBar,
    onHoldMove: nothing,
    onHoldEnd: nothing,
  });
  const isUser = message.role === "user";
  const look = saves ? "picture" : isUser ? "question" : "answer";
  return (
    <div className={`${styles["bubble"]} ${isUser ? styles["own"] : ""} ${styles[look]}`}>
      {!saves && <img src={assets.url(`assets/image/${isUser ? "user" : "system"}_arrow.png`)} alt="" />}
      <div
        ref={bubble}
        className={styles["content"]}
        data-message={message.id}
        role={onTap && (isCard ? "group" : "button")}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it is held, and opened by the menu key
        tabIndex={0}
        aria-label={label}
        aria-description={isReaderOn ? "双击并按住可打开操作" : undefined}
        {...press}
        onContextMenu={(event) => {
          event.preventDefault();
          openBar();
        }}
      >
        {children}
      </div>
      {isBarOpen && (
        <MessageActionBar
          bubble={bubble}
          isOwn={isUser}
          onCopy={copies === undefined ? undefined : () => actions.copyMessageText(copies)}
          onSave={saves && (() => actions.saveMessageImage(saves))}
          onDelete={() => actions.deleteMessage(message, bubble.current)}
          onClose={() => setBarOpen(false)}
        />
      )}
    </div>
  );
}
