import { Button } from "react-aria-components";
import { translateKey, translateListItem } from "../../../core/language/translations.ts";
import type { SmsLoginState } from "./sms-login-bloc.ts";
import styles from "./sms-login-screen.module.css";

type SendCodeButtonProps = Pick<SmsLoginState, "otpButtonState" | "cooldownSeconds"> & { onPress: () => void };

/** Stays in reach while it counts down, so that nobody who stands on it is sent back to the top of the page. */
export function SendCodeButton({ otpButtonState, cooldownSeconds, onPress }: SendCodeButtonProps) {
  const isCounting = otpButtonState === "cooldown";
  const label = (seconds: number) => `${seconds}${translateListItem("A00138", 1)}`;
  return (
    <Button
      className={styles["sendCode"]!}
      data-counting={isCounting || undefined}
      // A name that changed every second would be read every second.
      {...(isCounting && { "aria-label": label(Math.ceil(cooldownSeconds / 10) * 10) })}
      onPress={onPress}
    >
      {isCounting ? label(cooldownSeconds) : translateKey("A00137")}
    </Button>
  );
}
