import type { CSSProperties } from "react";
import styles from "./current-floor-display.module.css";

/** By the length of the label, in design units. */
const sizes = [240, 240, 240, 200];
const smallestSize = 160;
const width = 380;

/** The floor as large as the screen allows; without a label it isn't known. */
export function CurrentFloorDisplay({ label, name }: { label?: string; name: string }) {
  const text = label ?? "--";
  // Chinese characters are as wide as they are high, others about half.
  const breadth = Array.from(text).reduce((sum, character) => sum + (/[\u2e80-\uffef]/.test(character) ? 1 : 0.62), 0);
  const size = Math.min(sizes[text.length] ?? smallestSize, width / breadth);
  return (
    <p className={styles["floor"]} data-unknown={label === undefined || undefined}>
      <span className="visually-hidden">{name}</span>
      <span className={styles["label"]} aria-hidden="true" style={{ "--size": size } as CSSProperties}>
        {text}
      </span>
      {label === undefined && <span aria-hidden="true">请先校准当前楼层</span>}
    </p>
  );
}
