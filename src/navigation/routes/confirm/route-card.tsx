import type { ReactNode } from "react";
import { ToggleButton } from "react-aria-components";
import styles from "./route-card.module.css";

type RouteCardProps = { label: string; isSelected: boolean; onSelect: () => void; children: ReactNode };

/** One way to choose: a single button that says all that stands on it. */
export const RouteCard = ({ label, isSelected, onSelect, children }: RouteCardProps) => (
  <ToggleButton
    className={styles["card"]!}
    aria-label={label}
    isSelected={isSelected}
    onChange={(isOn) => isOn && onSelect()}
  >
    <span aria-hidden className={styles["content"]}>
      {children}
    </span>
  </ToggleButton>
);
