import { pageRoute } from "../../core/page-route.ts";

export type LogoutAction = "logout" | "deleteAccount";

/** Asks once more before somebody leaves, for now or for good. */
export const accountActionRoute = pageRoute<{ readonly action: LogoutAction }>("/account-action");
/** Says what goes with an account. */
export const accountDeletionInfoRoute = pageRoute("/account-deletion");
