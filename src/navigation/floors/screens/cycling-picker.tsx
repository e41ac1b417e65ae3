import { Icon } from "../../../ui/icons/icon.tsx";
import { ChoiceWithList } from "../../../ui/controls/choice-with-list.tsx";
import styles from "./cycling-picker.module.css";

type CyclingPickerProps = {
  title: string;
  options: readonly string[];
  selectedIndex: number;
  /** What stands there without any options. */
  emptyText: string;
  onSelect: (index: number) => void;
};

/** A lift or one of its floors, with its title above it. */
export function CyclingPicker({ title, options, selectedIndex, emptyText, onSelect }: CyclingPickerProps) {
  return (
    <ChoiceWithList
      className={styles["picker"]}
      label={title}
      options={options}
      selectedIndex={selectedIndex}
      emptyText={emptyText}
      onStep={onSelect}
      onChoose={onSelect}
    >
      <p className={styles["chosen"]}>
        <small>{title}</small>
        <span>{options[selectedIndex] ?? emptyText}</span>
        <Icon name="expand" size={18} />
      </p>
    </ChoiceWithList>
  );
}
