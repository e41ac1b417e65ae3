import { useRef } from "react";
import { useHoldOrTap } from "../../ui/behaviours/use-hold-or-tap.ts";
import styles from "./hold-to-talk-button.module.css";

type HoldToTalkButtonProps = {
  text: string;
  /** What screen readers say: it tells how they hold. */
  label: string;
  onTap: () => void;
  onStart: () => void;
  /** Cancelled when the finger has slid away before it let go. */
  onEnd: (isCancelled: boolean) => void;
};

/** Farther away than this, in CSS pixels, letting go cancels. */
const cancelDistance = 50;

/** Talks as long as it is held. */
export function HoldToTalkButton({ text, label, onTap, onStart, onEnd }: HoldToTalkButtonProps) {
  const isCancelled = useRef(false);
  const press = useHoldOrTap({
    onTap,
    onHoldStart: () => {
      isCancelled.current = false;
      onStart();
    },
    onHoldMove: (x, y) => (isCancelled.current = Math.hypot(x, y) > cancelDistance),
    onHoldEnd: (isTakenAway) => onEnd(isTakenAway || isCancelled.current),
  });
  return (
    <button type="button" className={styles["button"]} aria-label={label} {...press}>
      {text}
    </button>
  );
}
