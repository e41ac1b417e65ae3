import type { RefAttributes } from "react";
import { Button, type ButtonProps } from "react-aria-components";
import styles from "./push-button.module.css";

type PushButtonProps = ButtonProps &
  RefAttributes<HTMLButtonElement> & { look?: "primary" | "plain" | "danger" | "link" };

/** The app's ordinary button: wide, and never smaller than a finger. */
export function PushButton({ look = "plain", className, ...props }: PushButtonProps) {
  return (
    <Button
      {...props}
      className={`${styles["button"]} ${styles[look]} ${typeof className === "string" ? className : ""}`}
    />
  );
}
