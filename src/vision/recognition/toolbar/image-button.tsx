import { Button } from "react-aria-components";
import { useUi } from "../../../ui/pages/page-context.ts";
import styles from "./image-button.module.css";

type ImageButtonProps = {
  label: string;
  /** Its file among the app's images. */
  image: string;
  isDisabled?: boolean;
  onPress: () => void;
  onFocus?: () => void;
};

/** A round button with a picture on it. */
export function ImageButton({ label, image, isDisabled = false, onPress, onFocus = () => {} }: ImageButtonProps) {
  const { assets } = useUi().platform;
  return (
    <Button
      className={styles["button"]!}
      aria-label={label}
      isDisabled={isDisabled}
      onPress={onPress}
      onFocus={onFocus}
    >
      <img src={assets.url(`assets/image/${image}.png`)} alt="" draggable={false} />
    </Button>
  );
}
