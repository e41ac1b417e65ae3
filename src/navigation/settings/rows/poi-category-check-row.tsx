import { Icon } from "../../../ui/icons/icon.tsx";
import styles from "./settings-rows.module.css";

type PoiCategoryCheckRowProps = { label: string; isChecked: boolean; onPress: () => void };

/** A kind of place that is named along the way, or not. What a press makes of it is for the page to say. */
export function PoiCategoryCheckRow({ label, isChecked, onPress }: PoiCategoryCheckRowProps) {
  return (
    <div className={`${styles["line"]} ${styles["check"]}`}>
      <input type="checkbox" className={styles["control"]} aria-label={label} checked={isChecked} onChange={onPress} />
      <span className={styles["box"]}>{isChecked && <Icon name="check" size={18} />}</span>
      <span className={styles["texts"]} aria-hidden="true">
        {label}
      </span>
    </div>
  );
}
