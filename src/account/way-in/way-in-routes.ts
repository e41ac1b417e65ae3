import { pageRoute } from "../../core/page-route.ts";
import type { AgreementSigning } from "./auth-wrapper-v2.tsx";

/** They take the main screen's place and are never opened over anything. Who is signed in doesn't load them. */
export const loginRoute = pageRoute<{ readonly notice: string | undefined }>("/login");
export const agreementSigningRoute = pageRoute<AgreementSigning>("/agreement-signing");
