import { useLayoutEffect, useRef, useState } from "react";
import styles from "./expandable-message-text.module.css";

/** A long text takes three lines while a screen reader is on, so that the way to the next message is short. It is read whole. */
export function ExpandableMessageText({ text, isShort }: { text: string; isShort: boolean }) {
  const block = useRef<HTMLSpanElement>(null);
  const [isCut, setCut] = useState(false);
  useLayoutEffect(() => {
    if (!isShort) return;
    const { scrollHeight = 0, clientHeight = 0 } = block.current ?? {};
    setCut(scrollHeight > clientHeight + 1);
  }, [isShort, text]);
  return (
    <>
      <span ref={block} className={isShort ? styles["short"] : undefined}>
        {text}
      </span>
      {isShort && isCut && (
        <span className={styles["more"]} aria-hidden="true">
          ...更多
        </span>
      )}
    </>
  );
}
