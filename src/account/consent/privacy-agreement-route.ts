import { pageRoute } from "../../core/page-route.ts";

/** Asks for consent to the phone operator's terms; true when the user goes on. */
export const privacyAgreementRoute = pageRoute<undefined, boolean>("/privacy-agreement");
