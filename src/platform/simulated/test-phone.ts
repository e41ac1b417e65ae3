import { phoneOptionsFrom, type PhoneOptions } from "./phone-options.ts";
import { SimulatedPhone } from "./simulated-phone.ts";

/** A simulated phone with empty stores, which no other test shares. */
export function createTestPhone(options: Partial<PhoneOptions> = {}) {
  const all = { ...phoneOptionsFrom(new URLSearchParams()), ...options };
  return SimulatedPhone.create(all, `test-${crypto.randomUUID()}`);
}
