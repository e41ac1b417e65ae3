import type { AuthResult } from "./auth-result.ts";

export type AuthProviderName = "atauth" | "sms";

export type AuthProviderInfo = {
  readonly name: AuthProviderName;
  readonly displayName: string;
  readonly description: string;
  readonly isAvailable: boolean;
  readonly supportsPrepare: boolean;
  readonly metadata?: Readonly<Record<string, unknown>>;
};

/** One way to log in. */
export interface BaseAuthProvider {
  readonly name: AuthProviderName;
  readonly displayName: string;
  initialize(): Promise<void>;
  isAvailable(): Promise<boolean>;
  getProviderInfo(): Promise<AuthProviderInfo>;
  /** Never fails: a failure is a result, too. */
  login(): Promise<AuthResult>;
}

export const printAuthProvider = ({ name, displayName }: BaseAuthProvider) =>
  `BaseAuthProvider(name: ${name}, displayName: ${displayName})`;

export const printAuthProviderInfo = ({ name, displayName, isAvailable }: AuthProviderInfo) =>
  `AuthProviderInfo(name: ${name}, displayName: ${displayName}, available: ${isAvailable})`;
