import { useRef, type ReactNode } from "react";
import styles from "./cycling-choice.module.css";

type CyclingChoiceProps = {
  /** What is chosen. */
  label: string;
  /** The choices by name. */
  options: readonly string[];
  /** -1 when none of them is chosen. */
  selectedIndex: number;
  onSelect: (index: number) => void;
  /** A tap: opens the whole list, for those who see it. */
  onPress?: (() => void) | undefined;
  onFocus?: (() => void) | undefined;
  /** What is seen of the control. */
  children: ReactNode;
};

/** One of a few choices, changed by swiping up and down on one node. After the last comes the first. */
export function CyclingChoice(props: CyclingChoiceProps) {
  const { label, options, selectedIndex, onSelect, onPress, onFocus, children } = props;
  const last = options.length - 1;
  const isAdjustable = last > 0 && selectedIndex >= 0;
  const position = Math.max(selectedIndex, 0);
  const isTouched = useRef(false);
  // One step, however far the browser moves at once: screen readers take a twentieth of a long range.
  const step = (value: number) => {
    // A finger opens the list; it does not drag a thumb that nobody sees.
    if (value === position || isTouched.current) return;
    onSelect((position + Math.sign(value - position) + options.length) % options.length);
  };
  return (
    <div className={styles["choice"]}>
      <div aria-hidden="true" inert>
        {children}
      </div>
      <input
        type="range"
        className={styles["control"]}
        aria-label={label}
        aria-valuetext={options[selectedIndex] ?? ""}
        // A spare step at each end: a control that stands at its end can't be swiped further.
        min={isAdjustable ? -1 : position}
        max={isAdjustable ? last + 1 : position}
        value={position}
        onChange={(event) => step(event.target.valueAsNumber)}
        onPointerDown={() => (isTouched.current = true)}
        onPointerUp={({ pointerType, clientX, clientY, currentTarget }) => {
          isTouched.current = false;
          // A range keeps the touches of a finger to itself: no click follows them.
          if (pointerType !== "mouse" && document.elementFromPoint(clientX, clientY) === currentTarget) onPress?.();
        }}
        onPointerCancel={() => (isTouched.current = false)}
        onMouseDown={(event) => event.preventDefault()}
        onClick={onPress}
        onFocus={onFocus}
      />
    </div>
  );
}
