import { Fragment, type ReactNode } from "react";
import { ToggleButton } from "react-aria-components";
import { useTapFeedback } from "../routes/use-tap-feedback.ts";
import styles from "./route-card.module.css";

/** What stands on a card has its words: nobody may only see it. */
export type CardLine = { readonly spoken: string; readonly shown: ReactNode };

export const wordsOn = (lines: readonly CardLine[]) => lines.map(({ spoken }) => spoken).join("。");

type RouteCardProps = { lines: readonly CardLine[]; isSelected: boolean; onSelect: () => void };

/** One way to choose: a single button that says all that stands on it. */
export function RouteCard({ lines, isSelected, onSelect }: RouteCardProps) {
  const giveFeedback = useTapFeedback();
  const choose = () => {
    giveFeedback();
    onSelect();
  };
  return (
    <ToggleButton className={styles["card"]!} aria-label={wordsOn(lines)} isSelected={isSelected} onChange={choose}>
      <span aria-hidden className={styles["content"]}>
        {lines.map(({ shown }, i) => (
          <Fragment key={i}>{shown}</Fragment>
        ))}
      </span>
    </ToggleButton>
  );
}
