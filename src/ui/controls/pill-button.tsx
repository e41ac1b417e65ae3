import { ToggleButton } from "react-aria-components";
import styles from "./pill-button.module.css";

type PillButtonProps = {
  label: string;
  /** Says more than what is seen. */ spokenLabel?: string;
  selected: boolean;
  onPress: () => void;
};

/** One of a few choices, shown as a rounded button. */
export function PillButton({ label, spokenLabel, selected, onPress }: PillButtonProps) {
  return (
    <ToggleButton
      className={styles["pill"]!}
      isSelected={selected}
      aria-label={spokenLabel ?? label}
      onChange={onPress}
    >
      {label}
    </ToggleButton>
  );
}
