import { createElement, memo, useState } from "react";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { TimestampWidget } from "../../ui/pieces/timestamp-widget.tsx";
import { lookupMessageRenderer } from "./message-renderer.ts";
import { messageTime } from "./message-times.ts";
import styles from "./message-row.module.css";
import type { RenderedMessage } from "./shown-message.ts";

type MessageRowProps = RenderedMessage & {
  /** Whether the time stands above it: `messagesWithTime` knows. */
  readonly hasTime: boolean;
};

/** One message of the conversation, a list item, and at times another one for the time above it. It is drawn anew only when something of its own has changed. */
export const MessageRow = memo(function MessageRow({ hasTime, ...rendered }: MessageRowProps) {
  const time = messageTime(rendered.message.id);
  return (
    <>
      {hasTime && time !== undefined && (
        <li className={styles["time"]}>
          <MessageTime time={time} />
        </li>
      )}
      <li className={styles["row"]}>{createElement(lookupMessageRenderer(rendered.message), rendered)}</li>
    </>
  );
});

/** What was "18:05" is "昨天 18:05" to who comes back the next day. */
function MessageTime({ time }: { time: number }) {
  const [, setDay] = useState("");
  useShownChange(() => setDay(new Date().toDateString()));
  return <TimestampWidget time={new Date(time)} />;
}
