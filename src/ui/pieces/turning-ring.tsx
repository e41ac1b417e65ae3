import styles from "./progress-ring.module.css";

/** For the eye alone, where the wait is heard already. */
export const TurningRing = () => <span className={styles["ring"]} aria-hidden="true" />;
