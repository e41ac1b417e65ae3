import { expect, test } from "vitest";
import { printAuthResult } from "./auth-result.ts";
import { authenticatedState, printAuthState } from "./auth-state.ts";
import { printATAuthResult } from "./one-click/at-auth-provider.ts";
import { printOtpRequestResult } from "./sms/otp-requests.ts";
import { printSmsLoginResult } from "./sms/sms-login-route.ts";
import { printUserProfile } from "./user-profile.ts";

const mobile = "13812345678";
const token = "Bearer t0ken";
const userProfile = { userId: "7", username: "ming", phone: mobile, extraData: { mobile } };
const session = { type: "success", accessToken: token, fusionToken: token, userProfile, deviceId: "d" } as const;
const codeSent = { success: true, maskedMobile: "138****5678", cooldownSeconds: 60, mobile } as const;

test.each([
  [
    printOtpRequestResult(codeSent),
    "OtpRequestResult(success: true, maskedMobile: 138****5678, cooldownSeconds: 60, errorMessage: null, errorCode: null)",
  ],
  [
    printATAuthResult({ code: "600000", message: "ok", token }),
    "ATAuthResult(success: true, code: 600000, message: ok, token: ***)",
  ],
  [printSmsLoginResult(session), "SmsLoginResult.success(userId: 7, deviceId: d)"],
  [printAuthResult(session), "AuthResult.success(type: success, userId: 7)"],
  [printUserProfile(userProfile), "UserProfile(userId: 7, username: ming, email: null)"],
  [printAuthState(authenticatedState(session)), expect.stringContaining("userId: 7, timestamp: ") as string],
])("a login's printed form tells neither token nor phone number: %s", (printed, expected) => {
  expect(printed).toEqual(expected);
  expect(printed).not.toMatch(/t0ken|13812345678/);
});
