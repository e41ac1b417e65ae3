import type { KeyboardEvent, RefObject } from "react";
import { Button, TextArea, TextField } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import styles from "./input-bar.module.css";

const longestQuestion = 120;

type TypedQuestionProps = {
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  onChange: (text: string) => void;
  onSend: () => void;
};

/** Up to five lines. Sending leaves the focus in the field, and so the keyboard, for the next question. */
export function TypedQuestion({ field, text, onChange, onSend }: TypedQuestionProps) {
  const sendByKey = (event: KeyboardEvent) => {
    // An Enter that ends a word belongs to the input method.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onSend();
  };
  return (
    <div className={styles["box"]}>
      <TextField
        className={styles["field"]!}
        aria-label={translateKey("A00191")}
        value={text}
        onChange={onChange}
        maxLength={longestQuestion}
      >
        <TextArea
          ref={field}
          placeholder={translateKey("A00191")}
          enterKeyHint="send"
          autoComplete="off"
          rows={1}
          onKeyDown={sendByKey}
        />
      </TextField>
      <Button
        className={styles["send"]!}
        aria-label={translateKey("A00192")}
        preventFocusOnPress
        onPress={() => {
          onSend();
          // A screen reader has its own focus, and presses without a touch.
          field.current?.focus();
        }}
      >
        <Icon name="send" size={26} />
      </Button>
    </div>
  );
}
