import { useRef, useState } from "react";
import { Button, Dialog, Popover } from "react-aria-components";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { CyclingChoice } from "../../ui/pieces/cycling-choice.tsx";
import styles from "./cycling-picker.module.css";

type CyclingPickerProps = {
  title: string;
  options: readonly string[];
  selectedIndex: number;
  /** What stands there without any options. */
  emptyText: string;
  onSelect: (index: number) => void;
};

/** One of a few: swiped through on one node, or chosen from a list by those who tap. */
export function CyclingPicker({ title, options, selectedIndex, emptyText, onSelect }: CyclingPickerProps) {
  const [isOpen, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  useShownChange((isShown) => isShown || setOpen(false));
  const isEmpty = options.length === 0;
  return (
    <div ref={place} className={styles["picker"]}>
      <CyclingChoice
        label={title}
        options={isEmpty ? [emptyText] : options}
        selectedIndex={isEmpty ? 0 : selectedIndex}
        onSelect={onSelect}
        onPress={isEmpty ? undefined : () => setOpen(true)}
      >
        <p className={styles["chosen"]}>
          <small>{title}</small>
          <span>{isEmpty ? emptyText : options[selectedIndex]}</span>
          <Icon name="expand" size={18} />
        </p>
      </CyclingChoice>
      <Popover triggerRef={place} isOpen={isOpen} onOpenChange={setOpen} placement="bottom start">
        <Dialog aria-label={title} className={styles["list"]!}>
          <ClosedByBack close={() => setOpen(false)} />
          {options.map((option, i) => (
            <Button
              key={option + String(i)}
              className={styles["row"]!}
              autoFocus={i === selectedIndex}
              aria-current={i === selectedIndex}
              onPress={() => {
                setOpen(false);
                onSelect(i);
              }}
            >
              {option}
              {i === selectedIndex && <Icon name="check" size={24} />}
            </Button>
          ))}
        </Dialog>
      </Popover>
    </div>
  );
}

function ClosedByBack({ close }: { close: () => void }) {
  useBack(close);
  return null;
}
