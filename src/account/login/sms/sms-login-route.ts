import { pageRoute } from "../../../core/page-route.ts";
import type { LoginSession } from "../auth-result.ts";

/** What the SMS login page closes with. */
export type SmsLoginResult =
  | (LoginSession & { readonly type: "success" })
  | { readonly type: "failure" | "cancel" | "switchProvider"; readonly errorMessage?: string };

export const smsLoginRoute = pageRoute<undefined, SmsLoginResult>("/sms-login");
