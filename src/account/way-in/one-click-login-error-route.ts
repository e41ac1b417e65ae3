import { pageRoute } from "../../core/page-route.ts";

export type LoginError = { readonly title: string; readonly message?: string | undefined };

/** How the login goes on after the error page. */
export type AfterLoginError = "network_restored" | "service_answered" | "switch_to_sms";

export const oneClickLoginErrorRoute = pageRoute<LoginError, AfterLoginError>("/one-click-login-error");
