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
    <div role="radiogroup" aria-label={label}>
      {(Object.keys(options) as T[]).map((option) => (
        <OptionTile
          key={option}
          title={translateKey(options[option].label)}
          isSelected={option === selected}
          onPress={() => onChoose(option)}
        />
      ))}
    </div>
  );
}
