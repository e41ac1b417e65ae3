import styles from "./settings-rows.module.css";

/** In kilometres an hour. */
export function SimulationSpeedCard({ value, onChange }: { value: number; onChange: (speed: number) => void }) {
  return (
    <div className={styles["card"]}>
      <p className={styles["speed"]} aria-hidden="true">
        模拟速度 <span>{value} km/h</span>
      </p>
      <input
        type="range"
        className={styles["slider"]}
        aria-label="模拟速度"
        aria-valuetext={`${value} km/h`}
        min={1}
        max={120}
        value={value}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
    </div>
  );
}
