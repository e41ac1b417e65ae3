import { cameraLimits } from "../camera.ts";
import { phoneOptionsFrom, type PhoneOptions } from "./phone-options.ts";
import { SimulatedPhone } from "./simulated-phone.ts";

/** A simulated phone with empty stores, which no other test shares. On a busy machine its camera is slow. */
export function createTestPhone(options: Partial<PhoneOptions> = {}) {
  Object.assign(cameraLimits, { firstPicture: 120_000, setting: 120_000, compression: 120_000, photo: 120_000 });
  const all = { ...phoneOptionsFrom(new URLSearchParams()), ...options };
  return SimulatedPhone.create(all, `test-${crypto.randomUUID()}`);
}
