import { ToggleButton } from "react-aria-components";
import styles from "./pill-button.module.css";

type PillButtonProps = { label: string; selected: boolean; onPress: () => void };

/** One of a few choices, shown as a rounded button. */
export function PillButton({ label, selected, onPress }: PillButtonProps) {
  return (
    <ToggleButton className={styles["pill"]!} isSelected={selected} onChange={onPress}>
      {label}
    </ToggleButton>
  );
}
