import { useRef, type KeyboardEvent, type PointerEvent } from "react";
import styles from "./hold-to-talk-button.module.css";

type HoldToTalkButtonProps = {
  label: string;
  onStart: () => void;
  /** Cancelled when the finger has slid away before it let go. */
  onEnd: (isCancelled: boolean) => void;
};

/** Farther away than this, in CSS pixels, letting go cancels. */
const cancelDistance = 50;

/** Talks as long as it is held. A sliding finger must not end the press, so it has pointer handlers of its own. */
export function HoldToTalkButton({ label, onStart, onEnd }: HoldToTalkButtonProps) {
  const start = useRef<{ x: number; y: number } | "key">(undefined);

  const begin = (from: { x: number; y: number } | "key") => {
    start.current = from;
    onStart();
  };
  const end = (isCancelled: boolean) => {
    if (!start.current) return;
    start.current = undefined;
    onEnd(isCancelled);
  };
  const isTalkKey = ({ key, repeat }: KeyboardEvent) => !repeat && (key === " " || key === "Enter");

  return (
    <button
      type="button"
      className={styles["button"]}
      onPointerDown={(event: PointerEvent<HTMLButtonElement>) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        begin({ x: event.clientX, y: event.clientY });
      }}
      onPointerUp={({ clientX, clientY }) => {
        if (typeof start.current !== "object") return;
        const { x, y } = start.current;
        end(Math.hypot(clientX - x, clientY - y) > cancelDistance);
      }}
      onPointerCancel={() => end(true)}
      onKeyDown={(event) => isTalkKey(event) && begin("key")}
      onKeyUp={(event) => isTalkKey(event) && end(false)}
      onBlur={() => start.current === "key" && end(true)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {label}
    </button>
  );
}
