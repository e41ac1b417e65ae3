import { useEffect, useRef, useState, type RefObject } from "react";
import { Button } from "react-aria-components";
import overPicture from "../../camera/preview/picture-button.module.css";

/** So long the reader is silent after a press, and a second one counts as the same. */
const quietTime = 500;

type QuietButtonProps = {
  label: string;
  onPress: () => void;
  ref: RefObject<HTMLButtonElement | null>;
};

/** Just pressed, it has no name for a moment: the reader would talk over what the app says. It keeps the focus. */
export function QuietButton({ label, onPress, ref }: QuietButtonProps) {
  const [isQuiet, setQuiet] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const press = () => {
    if (isQuiet) return;
    setQuiet(true);
    timer.current = setTimeout(() => setQuiet(false), quietTime);
    onPress();
  };
  return <Button ref={ref} className={overPicture["button"]!} aria-label={isQuiet ? "" : label} onPress={press} />;
}
