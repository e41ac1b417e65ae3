import type { PreferenceStore } from "../storage/preference-store.ts";
import { print } from "../print.ts";

const consentKey = "privacy_consent_agreed";

/** Remembers whether the user has agreed to the privacy policy. */
export class PrivacyConsentService {
  constructor(private readonly store: PreferenceStore) {}

  async initialise() {
    await this.store.has(consentKey);
    print("🔧 PrivacyConsentService 初始化完成");
  }

  async isPrivacyConsentAgreed() {
    return (await this.store.getBool(consentKey)) ?? false;
  }

  async agree() {
    await this.store.set(consentKey, true);
    print("📋 PrivacyConsentService: 用户同意状态已设置为 true");
  }
}
