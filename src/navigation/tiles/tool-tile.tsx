import { Button } from "react-aria-components";
import { Icon, type IconName } from "../../ui/icons/icon.tsx";
import { WholeWords } from "../../ui/pieces/whole-words.tsx";
import styles from "./tool-tile.module.css";

type ToolTileProps = {
  icon: IconName;
  label: string;
  /** What screen readers say, if it isn't the same. */
  spokenLabel?: string;
  isOn?: boolean;
  onPress: () => void;
};

/** One of the tools at the bottom of the travel pages. */
export function ToolTile({ icon, label, spokenLabel = label, isOn, onPress }: ToolTileProps) {
  return (
    <Button className={styles["tile"]!} aria-label={spokenLabel} data-on={isOn || undefined} onPress={onPress}>
      <Icon name={icon} />
      <span aria-hidden="true">
        <WholeWords>{label}</WholeWords>
      </span>
    </Button>
  );
}
