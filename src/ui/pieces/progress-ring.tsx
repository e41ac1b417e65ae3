import { ProgressBar } from "react-aria-components";
import styles from "./progress-ring.module.css";

/** Something is under way, and nobody knows for how long. */
export function ProgressRing({ label }: { /** What is under way. */ label: string }) {
  return <ProgressBar isIndeterminate aria-label={label} className={styles["ring"]!} />;
}
