import { useRef, useState, type ReactNode } from "react";
import { Button, Dialog, Popover } from "react-aria-components";
import { useBack } from "../behaviours/use-back.ts";
import { useShownChange } from "../behaviours/use-shown.ts";
import { Icon } from "../icons/icon.tsx";
import styles from "./choice-with-list.module.css";
import { CyclingChoice } from "./cycling-choice.tsx";

type ChoiceWithListProps = {
  /** What is chosen. */
  label: string;
  /** The choices by name. None: there is nothing to choose from. */
  options: readonly string[];
  selectedIndex: number;
  /** What stands there without any options. */
  emptyText?: string;
  /** Swiped to on the one node. */
  onStep: (index: number) => void;
  /** Chosen from the list. */
  onChoose: (index: number) => void;
  onFocus?: () => void;
  className?: string | undefined;
  /** What is seen of the control. */
  children: ReactNode;
};

/** One of a few: swiped through on one node, or chosen from a list by those who tap. */
export function ChoiceWithList(props: ChoiceWithListProps) {
  const { label, options, selectedIndex, emptyText = "", onStep, onChoose, onFocus, className, children } = props;
  const [isOpen, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  useShownChange((isShown) => isShown || setOpen(false));
  const isEmpty = options.length === 0;
  return (
    <div ref={place} className={className}>
      <CyclingChoice
        label={label}
        options={isEmpty ? [emptyText] : options}
        selectedIndex={isEmpty ? 0 : selectedIndex}
        onSelect={onStep}
        onPress={isEmpty ? undefined : () => setOpen(true)}
        onFocus={onFocus}
      >
        {children}
      </CyclingChoice>
      <Popover triggerRef={place} isOpen={isOpen} onOpenChange={setOpen} placement="bottom start" offset={0}>
        <Dialog aria-label={label} className={styles["list"]!}>
          <ClosedByBack close={() => setOpen(false)} />
          {options.map((option, index) => (
            <Button
              key={option + String(index)}
              className={styles["row"]!}
              autoFocus={index === selectedIndex}
              aria-current={index === selectedIndex}
              onPress={() => {
                setOpen(false);
                onChoose(index);
              }}
            >
              {option}
              {index === selectedIndex && <Icon name="check" size={28} />}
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
