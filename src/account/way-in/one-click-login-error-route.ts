import { pageRoute } from "../../core/page-route.ts";

export type LoginError = { readonly title: string; readonly message?: string | undefined };

export const noNetwork = { title: "无法连接互联网", message: "请检查网络授权或网络设置" };

/** How the login goes on after the error page. */
export type AfterLoginError = "network_restored" | "service_answered" | "switch_to_sms";

export const oneClickLoginErrorRoute = pageRoute<LoginError, AfterLoginError>("/one-click-login-error");
