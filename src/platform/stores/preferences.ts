export type PreferenceValue = string | number | boolean;

/** Small settings that outlive the app's process, in the clear. Secrets belong into the `SecureStore`. */
export interface Preferences {
  get(key: string): PreferenceValue | undefined;
  set(key: string, value: PreferenceValue): Promise<void>;
  remove(key: string): Promise<void>;
}
