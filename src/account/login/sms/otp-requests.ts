import { translateKey, translateListItem } from "../../../core/language/translations.ts";
import { printed } from "../../../core/printed-form.ts";

/** How a request for an SMS code ended. */
export type OtpRequestResult =
  | { readonly success: true; readonly maskedMobile: string; readonly cooldownSeconds: number }
  | { readonly success: false; readonly errorMessage: string; readonly errorCode?: string | undefined };

export function printOtpRequestResult(result: OtpRequestResult) {
  const maskedMobile = result.success ? result.maskedMobile : undefined;
  const cooldownSeconds = result.success ? result.cooldownSeconds : 0;
  const errorMessage = result.success ? undefined : result.errorMessage;
  const errorCode = result.success ? undefined : result.errorCode;
  return (
    `OtpRequestResult(success: ${result.success}, maskedMobile: ${printed(maskedMobile)}, ` +
    `cooldownSeconds: ${cooldownSeconds}, errorMessage: ${printed(errorMessage)}, errorCode: ${printed(errorCode)})`
  );
}

/** What the send button offers. */
export type OtpButtonState = "send" | "cooldown" | "resend";

/** What stands on the button until then. */
export const untilNextCode = (seconds: number) => `${seconds}${translateListItem("A00138", 1)}`;

/** The service's word for a code that isn't the one it sent. */
export const wrongCode = "1009002";

const errorTexts: Readonly<Record<string, () => string>> = {
  [wrongCode]: () => translateKey("A00141"),
  "1009005": () => "请求过于频繁，请稍后再试",
  "1009008": () => "号码失败次数过多，请联系客服",
  "1009009": () => "号码异常，请联系客服",
};

export const otpRequestErrorText = (code: string | undefined) => errorTexts[code ?? ""]?.() ?? "申请短信验证码错误";
export const otpVerifyErrorText = (code: string | undefined) => errorTexts[code ?? ""]?.() ?? "验证短信验证码错误";

export const isValidMobile = (mobile: string) => /^1[3-9]\d{9}$/.test(mobile);
