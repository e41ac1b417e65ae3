import { Button } from "react-aria-components";
import { useUi } from "../pages/page-context.ts";
import styles from "./mode-bar.module.css";

type ModeBarItem = {
  readonly name: string;
  readonly image: string;
  readonly selectedImage: string;
};

type ModeBarProps = {
  items: readonly ModeBarItem[];
  selectedIndex: number;
  onSelect: (index: number) => void;
  /** What the bar is for, for those who hear it. */
  label: string;
};

/** A strip of modes at the bottom, each one button that says its name and its place among the others. */
export function ModeBar({ items, selectedIndex, onSelect, label }: ModeBarProps) {
  const { platform } = useUi();
  return (
    <nav className={styles["bar"]} aria-label={label}>
      {items.map(({ name, image, selectedImage }, index) => {
        const isSelected = index === selectedIndex;
        return (
          <Button
            key={name}
            className={styles["item"]!}
            aria-label={`${name}，${items.length}之${index + 1}`}
            aria-current={isSelected ? "page" : undefined}
            onPress={() => onSelect(index)}
          >
            <img src={platform.assets.url(isSelected ? selectedImage : image)} alt="" draggable={false} />
            <span aria-hidden="true">{name}</span>
          </Button>
        );
      })}
    </nav>
  );
}
