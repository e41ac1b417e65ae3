import type { System } from "../../platform/phone/system.ts";

/** Keeps the screen on while the app is used: a dark phone is a silent one. */
export class ScreenWakelockService {
  constructor(private readonly system: System) {}

  enable() {
    return this.system.keepScreenOn(true);
  }

  disable() {
    return this.system.keepScreenOn(false);
  }
}
