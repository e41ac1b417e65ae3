import { useRef, type KeyboardEvent, type PointerEvent } from "react";
import styles from "./hold-to-talk-button.module.css";

type HoldToTalkButtonProps = {
  label: string;
  onStart: () => void;
  /** Cancelled when the finger has slid away before it let go. */
  onEnd: (isCancelled: boolean) => void;
};

type Finger = { pointerId: number; x: number; y: number };

/** Farther away than this, in CSS pixels, letting go cancels. */
const cancelDistance = 50;

/** Talks as long as it is held. A sliding finger must not end the press, so it has pointer handlers of its own. */
export function HoldToTalkButton({ label, onStart, onEnd }: HoldToTalkButtonProps) {
  const start = useRef<Finger | "key">(undefined);

  const begin = (from: Finger | "key") => {
    if (start.current) return;
    start.current = from;
    onStart();
  };
  const end = (isCancelled: boolean) => {
    if (!start.current) return;
    start.current = undefined;
    onEnd(isCancelled);
  };
  /** Where the finger went down that holds the button; a second finger does not count. */
  const startOf = ({ pointerId }: PointerEvent) =>
    typeof start.current === "object" && start.current.pointerId === pointerId ? start.current : undefined;
  const isTalkKey = ({ key, repeat }: KeyboardEvent) => !repeat && (key === " " || key === "Enter");

  return (
    <button
      type="button"
      className={styles["button"]}
      onPointerDown={(event: PointerEvent<HTMLButtonElement>) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        begin({ pointerId: event.pointerId, x: event.clientX, y: event.clientY });
      }}
      onPointerUp={(event) => {
        const from = startOf(event);
        if (from) end(Math.hypot(event.clientX - from.x, event.clientY - from.y) > cancelDistance);
      }}
      onPointerCancel={(event) => startOf(event) && end(true)}
      onKeyDown={(event) => isTalkKey(event) && begin("key")}
      onKeyUp={(event) => isTalkKey(event) && end(false)}
      onBlur={() => start.current === "key" && end(true)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {label}
    </button>
  );
}
