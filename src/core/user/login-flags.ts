import type { PreferenceStore } from "../storage/preference-store.ts";

const keys = {
  /** The login by text message was reached without a network: it doesn't open by itself again. */
  smsLocked: "lock_auto_push_sms",
  /** The page that tells of a failed login has been opened, and isn't opened again. */
  errorPageLocked: "lock_error_page_navigate",
  /** The first error after a start or a logout has been told. */
  errorPageSeen: "has_entered_one_click_login_error_screen",
} as const;

type LoginFlag = keyof typeof keys;

/** What one page of the login leaves for the next. None is worth a failure: one that can't be written stays as it was. */
export class LoginFlags {
  constructor(private readonly preferences: PreferenceStore) {}

  async isSet(flag: LoginFlag, otherwise = false) {
    return (await this.preferences.getBool(keys[flag]).catch(() => otherwise)) ?? false;
  }

  async set(flag: LoginFlag, value: boolean) {
    await this.preferences.set(keys[flag], value).catch(() => {});
  }
}
