import { createBrowserPlatform } from "../browser/browser-platform.ts";
import { phoneOptionsFrom, type PhoneOptions } from "./phone-options.ts";
import { SimulatedPhone } from "./simulated-phone.ts";

/** A simulated phone with empty stores, which no other test shares. */
export async function createTestPhone(options: Partial<PhoneOptions> = {}) {
  const platform = await createBrowserPlatform(`test-${crypto.randomUUID()}`);
  return SimulatedPhone.create(platform, { ...phoneOptionsFrom(new URLSearchParams()), ...options });
}
