import { useRef } from "react";
import { Input, TextField } from "react-aria-components";
import { translateKey } from "../../core/language/translations.ts";
import { PushButton } from "../../ui/pieces/push-button.tsx";
import styles from "./ai-chat-screen.module.css";

const longestQuestion = 120;

type QuestionFieldProps = { text: string; onChange: (text: string) => void; onSend: () => void };

export function QuestionField({ text, onChange, onSend }: QuestionFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  return (
    <form
      className={styles["input"]}
      onSubmit={(event) => {
        event.preventDefault();
        // The place to go on from, also when there was nothing to send.
        field.current?.focus();
        onSend();
      }}
    >
      <TextField aria-label={translateKey("A00191")} value={text} onChange={onChange} maxLength={longestQuestion}>
        <Input ref={field} placeholder={translateKey("A00191")} enterKeyHint="send" autoComplete="off" />
      </TextField>
      <PushButton type="submit" look="primary">
        {translateKey("A00192")}
      </PushButton>
    </form>
  );
}
