import type { SignInState } from "../../core/user/auth-states.ts";
import { printed } from "../../core/printed-form.ts";
import { userProfileToJson, type UserProfile } from "./user-profile.ts";

export type AuthStatus = SignInState["status"];

/** Whether the login side or the app proper is shown. */
export type UIType = "auth" | "business";

export type AuthState = {
  readonly status: AuthStatus;
  readonly uiType: UIType;
  readonly userProfile?: UserProfile | undefined;
  /** As it goes into requests, "Bearer " included. */
  readonly accessToken?: string | undefined;
  readonly deviceId?: string | undefined;
  /** While loading, what is being done. */
  readonly errorMessage?: string | undefined;
  /** What somebody who has left is told on the login page. They choose the next login themselves. */
  readonly farewell?: string | undefined;
  readonly timestamp: Date;
};

export function loadingState(message: string): AuthState {
  return { status: "loading", uiType: "auth", errorMessage: message, timestamp: new Date() };
}

export function authenticatedState(
  session: Pick<AuthState, "userProfile" | "accessToken" | "deviceId"> = {},
): AuthState {
  return { status: "authenticated", uiType: "business", ...session, timestamp: new Date() };
}

export function unauthenticatedState(errorMessage?: string): AuthState {
  return { status: "unauthenticated", uiType: "auth", errorMessage, timestamp: new Date() };
}

/** A login that comes to its end. Whose it is stays known for as long as they have the app before them. */
export function leavingState(message: string, { userProfile }: Pick<AuthState, "userProfile"> = {}): AuthState {
  return { ...loadingState(message), userProfile };
}

export const printAuthState = ({ status, uiType, userProfile, timestamp }: AuthState) =>
  `AuthState(status: ${status}, uiType: ${uiType}, userId: ${printed(userProfile?.userId)}, timestamp: ${timestamp.toISOString()})`;

export function authStateToJson(state: AuthState) {
  return {
    status: state.status,
    current_ui_type: state.uiType,
    user_profile: state.userProfile && userProfileToJson(state.userProfile),
    access_token: state.accessToken,
    device_id: state.deviceId,
    error_message: state.errorMessage,
    timestamp: state.timestamp.toISOString(),
  };
}
