import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useUi } from "../../ui/pages/page-context.ts";
import styles from "./expandable-message-text.module.css";

/** A long text takes three lines while a screen reader is on, so that the way to the next message is short. It is read whole. */
export function ExpandableMessageText({ text }: { text: string }) {
  const { screenReader } = useUi().platform;
  const block = useRef<HTMLSpanElement>(null);
  const [isCut, setCut] = useState(false);
  const [isShort, setShort] = useState(screenReader.isOn);
  useEffect(() => screenReader.onChange(setShort), [screenReader]);
  useLayoutEffect(() => {
    const { scrollHeight = 0, clientHeight = 0 } = block.current ?? {};
    setCut(isShort && scrollHeight > clientHeight + 1);
  }, [isShort, text]);
  return (
    <>
      <span ref={block} className={isShort ? styles["short"] : undefined}>
        {text}
      </span>
      {isCut && (
        <span className={styles["more"]} aria-hidden="true">
          ...更多
        </span>
      )}
    </>
  );
}
