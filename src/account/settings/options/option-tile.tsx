import { useState } from "react";
import { Pressable } from "react-aria-components";
import { Icon } from "../../../ui/icons/icon.tsx";
import styles from "./option-tile.module.css";

type OptionTileProps = { title: string; isSelected: boolean; isTabStop: boolean; onPress: () => void };

/** One of several choices. */
export function OptionTile({ title, isSelected, isTabStop, onPress }: OptionTileProps) {
  const [isPressed, setPressed] = useState(false);
  return (
    <Pressable onPress={onPress} onPressChange={setPressed}>
      <div
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the native one doesn't tell when the chosen entry is pressed
        role="radio"
        aria-checked={isSelected}
        tabIndex={isTabStop ? 0 : -1}
        className={styles["tile"]}
        data-pressed={isPressed || undefined}
      >
        {title}
        {isSelected && <Icon name="check" size={28} />}
      </div>
    </Pressable>
  );
}
