import { Button } from "react-aria-components";
import styles from "./settings-rows.module.css";

const modes = ["点击定位", "自动行走"] as const;

/** How a simulated walker moves. */
export function SimulationModeCard({ selected, onChoose }: { selected: number; onChoose: (mode: number) => void }) {
  return (
    <div className={styles["card"]}>
      <p>模拟方式</p>
      <div className={styles["chips"]}>
        {modes.map((name, mode) => (
          <Button
            key={name}
            className={styles["tile"]!}
            data-on={mode === selected || undefined}
            aria-label={`${name}，${mode === selected ? "已选中" : "未选中"}`}
            onPress={() => onChoose(mode)}
          >
            {name}
          </Button>
        ))}
      </div>
    </div>
  );
}
