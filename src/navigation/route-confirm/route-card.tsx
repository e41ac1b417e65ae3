import type { ReactNode } from "react";
import { ToggleButton } from "react-aria-components";
import { useTapFeedback } from "../routes/use-tap-feedback.ts";
import styles from "./route-card.module.css";

type RouteCardProps = { label: string; isSelected: boolean; onSelect: () => void; children: ReactNode };

/** One way to choose: a single button that says all that stands on it. */
export function RouteCard({ label, isSelected, onSelect, children }: RouteCardProps) {
  const giveFeedback = useTapFeedback();
  const choose = () => {
    giveFeedback();
    onSelect();
  };
  return (
    <ToggleButton className={styles["card"]!} aria-label={label} isSelected={isSelected} onChange={choose}>
      <span aria-hidden className={styles["content"]}>
        {children}
      </span>
    </ToggleButton>
  );
}
