import { serviceKey } from "../service-registry.ts";

/** What the lower layers need to know of the login. */
export interface AuthStates {
  readonly currentState: SignInState | undefined;
  /** Hears each published state. */
  onAuthState(listener: (state: SignInState) => void): () => void;
}

export const authStatesKey = serviceKey<AuthStates>("AuthStates");

export type SignInState = {
  readonly status: "loading" | "authenticated" | "unauthenticated";
  readonly userProfile?: { readonly userId?: string | undefined } | undefined;
};

/** Also while somebody is about to leave and may yet stay. */
export function signedInUserId(state: SignInState | undefined) {
  return state?.status === "unauthenticated" ? undefined : state?.userProfile?.userId;
}
