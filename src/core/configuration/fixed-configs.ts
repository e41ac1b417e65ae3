import { settings } from "../settings.ts";

/** The domains that the app ships with and never reads back from the store. */

export type AuthConfig = { readonly authMode: number; readonly authSecret: string; readonly platform: string };
export const defaultAuthConfig: AuthConfig = { authMode: 0, authSecret: settings.loginSdkSecret, platform: "Android" };
export const printAuthConfig = ({ platform }: AuthConfig) => `AuthConfig(authSecret: ..., platform: ${platform})`;
export const authConfigToJson = ({ authMode }: AuthConfig) => ({ authMode });

export const defaultNetworkConfig = {
  /** Seconds. */
  shortTimeout: 5,
  longTimeout: 50,
  streamIntervalTimeout: 10,
  get apiBaseUrl() {
    return settings.apiBaseUrl;
  },
  apiLogin: "v1/auth/login",
  apiUserProfile: "v1/user/profile",
  apiIntentClassifier: "v1/intent",
  apiImageInterpretation: "v1/image",
  apiChat: "v1/chat",
  apiOcr: "v1/ocr",
  apiAsr: "v1/asrservice/recognize",
  apiCheckHealth: "v1/health/check",
  apiOtpRequest: "v1/auth/otp/request",
  apiOtpVerify: "v1/auth/otp/verify",
  apiLogout: "v1/auth/logout",
  apiDeleteAccount: "v1/auth/delete",
  feedback: "v1/feedback",
  eventbus: "v1/eventbus/events",
} as const;
export type NetworkConfig = { readonly [K in keyof typeof defaultNetworkConfig]: (typeof defaultNetworkConfig)[K] };
export const printNetworkConfig = ({ shortTimeout, longTimeout, apiBaseUrl }: NetworkConfig) =>
  `NetworkConfig(shortTimeout: ${shortTimeout}s, longTimeout: ${longTimeout}s, baseUrl: ${apiBaseUrl})`;

export type IntentClassifierConfig = { readonly historyLimit: number };
export const defaultIntentClassifierConfig: IntentClassifierConfig = { historyLimit: 11 };
export const printIntentClassifierConfig = ({ historyLimit }: IntentClassifierConfig) =>
  `IntentClassifierConfig(historyLimit: ${historyLimit})`;
export const intentClassifierConfigToJson = ({ historyLimit }: IntentClassifierConfig) => ({
  intentClassifierHistoryLimit: historyLimit,
});

export type ChatConfig = { readonly historyLimit: number };
export const defaultChatConfig: ChatConfig = { historyLimit: 40 };
export const printChatConfig = ({ historyLimit }: ChatConfig) => `ChatConfig(historyLimit: ${historyLimit})`;
export const chatConfigToJson = ({ historyLimit }: ChatConfig) => ({ chatHistoryLimit: historyLimit });
