import type { FormEvent, Ref } from "react";
import { Button } from "react-aria-components";
import { Icon } from "../../ui/icons/icon.tsx";
import styles from "./search-box.module.css";

type SearchBoxProps = {
  ref: Ref<HTMLInputElement>;
  text: string;
  hint: string;
  autoFocus: boolean;
  /** While letters become a word, nobody means them. */
  onChange: (text: string, isComposing: boolean) => void;
  onSubmit: () => void;
  onClear: () => void;
};

/**
 * The letters of a Chinese word, as keyboards put them into the box until the word is picked. Keyboards compose Latin words,
 * too, but begin them with a capital: these are meant as they stand.
 */
const unpicked = /^[a-zü'’\s\u3100-\u312f]+$/;

export function SearchBox({ ref, text, hint, autoFocus, onChange, onSubmit, onClear }: SearchBoxProps) {
  const change = ({ currentTarget, nativeEvent }: FormEvent<HTMLInputElement>) => {
    const { isComposing, data } = nativeEvent as InputEvent;
    onChange(currentTarget.value, isComposing && unpicked.test(data ?? ""));
  };
  return (
    <form
      className={styles["box"]}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <input
        ref={ref}
        type="text"
        enterKeyHint="search"
        autoComplete="off"
        autoCapitalize="sentences"
        autoFocus={autoFocus}
        aria-label={hint}
        placeholder={hint}
        value={text}
        onFocus={({ currentTarget }) => requestAnimationFrame(() => goToEnd(currentTarget))}
        onChange={change}
        onCompositionEnd={({ currentTarget }) => onChange(currentTarget.value, false)}
      />
      {text !== "" && (
        <Button className={styles["clear"]!} aria-label="清空" onPress={onClear}>
          <Icon name="close" size={18} />
        </Button>
      )}
    </form>
  );
}

/** Whoever has selected a part of the text by then means that. */
function goToEnd(box: HTMLInputElement) {
  const { length } = box.value;
  if (box.selectionStart === box.selectionEnd) box.setSelectionRange(length, length);
}
