import type { KeyboardEvent } from "react";
import type { Option } from "./option.ts";
import { OptionTile } from "./option-tile.tsx";

type OptionListProps<T extends string> = {
  label: string;
  options: readonly Option<T>[];
  selected: T | undefined;
  onChoose: (option: T) => void;
};

export function OptionList<T extends string>({ label, options, selected, onChoose }: OptionListProps<T>) {
  const tabStop = options.find(({ value }) => value === selected) ?? options[0];
  return (
    // One stop for the tab key. An arrow only moves on: choosing mostly closes the page.
    <div role="radiogroup" aria-label={label} onKeyDownCapture={moveByArrow}>
      {options.map((option) => (
        <OptionTile
          key={option.value}
          title={option.title}
          isSelected={option.value === selected}
          isTabStop={option === tabStop}
          onPress={() => onChoose(option.value)}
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
