import { BrowserCamera } from "../browser/camera/browser-camera.ts";
import { phoneOptionsFrom, type PhoneOptions } from "./phone-options.ts";
import { SimulatedPhone } from "./simulated-phone.ts";

/** A simulated phone with empty stores, which no other test shares. On a busy machine its camera opens late. */
export function createTestPhone(options: Partial<PhoneOptions> = {}) {
  BrowserCamera.firstPictureLimit = 120_000;
  const all = { ...phoneOptionsFrom(new URLSearchParams()), ...options };
  return SimulatedPhone.create(all, `test-${crypto.randomUUID()}`);
}
