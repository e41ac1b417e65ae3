import styles from "./typing-indicator.module.css";

/** An answer is on its way. Who can't see the dots hears its first words. */
export function TypingIndicator() {
  return (
    <div className={styles["dots"]} aria-hidden="true">
      <i />
      <i />
      <i />
    </div>
  );
}
