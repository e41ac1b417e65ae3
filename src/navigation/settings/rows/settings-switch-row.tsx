import styles from "./settings-rows.module.css";

type SettingsSwitchRowProps = { title: string; description: string; isOn: boolean; onChange: (isOn: boolean) => void };

/** A setting that is on or off. Switch and row are one control. */
export function SettingsSwitchRow({ title, description, isOn, onChange }: SettingsSwitchRowProps) {
  return (
    <div className={`${styles["card"]} ${styles["line"]}`}>
      <input
        type="checkbox"
        role="switch"
        className={styles["control"]}
        aria-label={`${title}，${description}`}
        aria-checked={isOn}
        checked={isOn}
        onChange={() => onChange(!isOn)}
      />
      <span className={styles["texts"]} aria-hidden="true">
        {title}
        <span className={styles["description"]}>{description}</span>
      </span>
      <span className={styles["switch"]} />
    </div>
  );
}
