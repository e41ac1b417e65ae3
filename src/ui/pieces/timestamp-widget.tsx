import { accessibleTimestampText, visibleTimestampText } from "../../core/language/timestamp-texts.ts";
import styles from "./timestamp-widget.module.css";

/** A point in time: short to see, in words to hear. */
export function TimestampWidget({ time }: { time: Date }) {
  return (
    <p className={styles["time"]}>
      <span aria-hidden="true">{visibleTimestampText(time)}</span>
      <span className="visually-hidden">{accessibleTimestampText(time)}</span>
    </p>
  );
}
