import * as z from "zod/mini";
import { HttpClientError, type HttpClient } from "../../../core/cloud/http-client.ts";
import { serviceCode } from "../../../core/cloud/service-answer.ts";
import type { PageOpener } from "../../../core/page-route.ts";
import { print } from "../../../core/print.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { failedLogin, type AuthResult, type LoginFailureType } from "../auth-result.ts";
import type { AuthProviderInfo, BaseAuthProvider } from "../base-auth-provider.ts";
import { profileFromLogin } from "../profile-from-login.ts";
import { otpRequestErrorText, otpVerifyErrorText, type OtpRequestResult } from "./otp-requests.ts";
import { smsLoginRoute, type SmsLoginResult } from "./sms-login-route.ts";

const codeSent = z.object({ masked_mobile: z.string(), cooldown_seconds: z.nullish(z.int()) });
const codeAccepted = z.object({
  access_token: z.string().check(z.minLength(1)),
  device_id: z.nullish(z.string()),
  user_info: z.unknown(),
});

const failures: Readonly<Record<Exclude<SmsLoginResult["type"], "success">, [LoginFailureType, string]>> = {
  failure: ["unknownError", "短信登录失败"],
  cancel: ["userCancel", "用户取消登录"],
  switchProvider: ["switchProvider", "用户选择其他登录方式"],
};

/** Login with a mobile number and a code sent to it, on a page of the app's own. */
export class SmsAuthProvider implements BaseAuthProvider {
  readonly name = "sms";
  readonly displayName = "短信验证码";

  constructor(
    private readonly http: HttpClient,
    private readonly pages: PageOpener,
  ) {}

  async initialize() {
    print("📱 SmsAuthProvider: 初始化完成");
  }

  async isAvailable() {
    return true;
  }

  async getProviderInfo(): Promise<AuthProviderInfo> {
    const { name, displayName } = this;
    return { name, displayName, description: "", isAvailable: true, supportsPrepare: false };
  }

  async login(): Promise<AuthResult> {
    const result = (await this.pages.open(smsLoginRoute)) ?? { type: "cancel" };
    if (result.type === "success") return result;
    const [type, message] = failures[result.type];
    return failedLogin(result.errorMessage ?? message, type);
  }

  /** Never fails: a failure is a result, too. */
  async requestOtp(mobile: string): Promise<OtpRequestResult> {
    try {
      const { data: body } = await this.http.post("v1/auth/otp/request", { mobile }, { client: "shortTime" });
      const code = serviceCode(body);
      if (code !== "0") return { success: false, errorMessage: otpRequestErrorText(code), errorCode: code };
      const { masked_mobile, cooldown_seconds } = codeSent.parse((body as { data?: unknown }).data);
      return { success: true, maskedMobile: masked_mobile, cooldownSeconds: cooldown_seconds ?? 60 };
    } catch (error) {
      const response = error instanceof HttpClientError ? error.response : undefined;
      const code = serviceCode(response?.data);
      const hint = error instanceof HttpClientError && !response ? "，请检查网络后重试" : "";
      return { success: false, errorMessage: otpRequestErrorText(code) + hint, errorCode: code };
    }
  }

  /** Never fails: a failure is a result, too. */
  async verifyOtp(mobile: string, code: string): Promise<AuthResult> {
    try {
      const { data: body } = await this.http.post("v1/auth/otp/verify", { mobile, code });
      const answer = serviceCode(body);
      if (answer !== "0") return failedLogin(otpVerifyErrorText(answer), "unknownError");
      const { access_token, device_id, user_info } = codeAccepted.parse((body as { data?: unknown }).data);
      return {
        type: "success",
        accessToken: `Bearer ${access_token}`,
        userProfile: profileFromLogin(user_info, { auth_type: "sms", provider: "sms" }),
        deviceId: device_id ?? undefined,
      };
    } catch (error) {
      if (!(error instanceof HttpClientError)) return failedLogin(translateKey("A00122"), "unknownError");
      const { response } = error;
      const text = response?.data ? otpVerifyErrorText(serviceCode(response.data)) : translateKey("A00118");
      return failedLogin(text, "unknownError");
    }
  }
}
