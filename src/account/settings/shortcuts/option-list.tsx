import type { KeyboardEvent } from "react";
import { translateKey, type TextKey } from "../../../core/language/translations.ts";
import { OptionTile } from "./option-tile.tsx";

type OptionListProps<T extends string> = {
  label: string;
  /** Every choice in its order, with the key of its text. */
  options: Readonly<Record<T, { readonly label: TextKey }>>;
  selected: T;
  onChoose: (option: T) => void;
};

export function OptionList<T extends string>({ label, options, selected, onChoose }: OptionListProps<T>) {
  return (
    // One stop for the tab key. An arrow only moves on: choosing mostly closes the page.
    <div role="radiogroup" aria-label={label} onKeyDownCapture={moveByArrow}>
      {(Object.keys(options) as T[]).map((option) => (
        <OptionTile
          key={option}
          title={translateKey(options[option].label)}
          isSelected={option === selected}
          isTabStop={option === (Object.hasOwn(options, selected) ? selected : Object.keys(options)[0])}
          onPress={() => onChoose(option)}
        />
      ))}
    </div>
  );
}

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

function moveByArrow(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key];
  if (step === undefined) return;
  event.preventDefault();
  const tiles = [...event.currentTarget.querySelectorAll<HTMLElement>("[role=radio]")];
  tiles.at((tiles.indexOf(document.activeElement as HTMLElement) + step) % tiles.length)?.focus();
}
