import { printed } from "../../core/printed-form.ts";
import { userProfileToJson, type UserProfile } from "./user-profile.ts";

export type LoginFailureType =
  "userCancel" | "switchProvider" | "providerUnavailable" | "networkError" | "unknownError";
export type AuthResultType = "success" | LoginFailureType;

/** What a successful login gives. */
export type LoginSession = {
  /** "Bearer " and the service's token. */
  readonly accessToken: string;
  readonly userProfile: UserProfile;
  readonly deviceId?: string | undefined;
};

/** How one login attempt ended. */
export type AuthResult =
  | (LoginSession & { readonly type: "success"; /** The SDK's own token. */ readonly fusionToken?: string })
  | { readonly type: LoginFailureType; readonly errorMessage: string };

export function failedLogin(errorMessage: string, type: LoginFailureType): AuthResult {
  return { type, errorMessage };
}

export const printAuthResult = (result: AuthResult) =>
  result.type === "success"
    ? `AuthResult.success(type: success, userId: ${printed(result.userProfile.userId)})`
    : `AuthResult.failure(type: ${result.type}, message: ${result.errorMessage})`;

export function authResultToJson(result: AuthResult) {
  if (result.type !== "success") return { success: false, type: result.type, error_message: result.errorMessage };
  return {
    success: true,
    type: result.type,
    fusion_token: result.fusionToken,
    access_token: result.accessToken,
    user_profile: userProfileToJson(result.userProfile),
    device_id: result.deviceId,
  };
}
