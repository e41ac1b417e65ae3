import { Button } from "react-aria-components";
import { translateKey } from "../../../core/language/translations.ts";
import { untilNextCode } from "./otp-requests.ts";
import type { SmsLoginState } from "./sms-login-bloc.ts";
import styles from "./sms-login-screen.module.css";

type SendCodeButtonProps = Pick<SmsLoginState, "otpButtonState" | "cooldownSeconds"> & { onPress: () => void };

/** Stays in reach while it counts down, so that nobody who stands on it is sent back to the top of the page. */
export function SendCodeButton({ otpButtonState, cooldownSeconds, onPress }: SendCodeButtonProps) {
  const isCounting = otpButtonState === "cooldown";
  return (
    <Button
      className={styles["sendCode"]!}
      data-counting={isCounting || undefined}
      // A name that changed every second would be read every second.
      {...(isCounting && { "aria-label": untilNextCode(Math.ceil(cooldownSeconds / 10) * 10) })}
      onPress={onPress}
    >
      {isCounting ? untilNextCode(cooldownSeconds) : translateKey("A00137")}
    </Button>
  );
}
