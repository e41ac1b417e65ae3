import type { ReactNode } from "react";
import { Button } from "react-aria-components";
import styles from "./focus-highlight-row.module.css";

type FocusHighlightRowProps = {
  onPress: () => void;
  /** What a screen reader says. */ label: string;
  children: ReactNode;
};

/** A row of a list that is pressed as a whole, and lights up while it has the focus or a finger. */
export function FocusHighlightRow({ onPress, label, children }: FocusHighlightRowProps) {
  return (
    <Button className={styles["row"]!} aria-label={label} onPress={onPress}>
      <span aria-hidden className={styles["content"]}>
        {children}
      </span>
    </Button>
  );
}
