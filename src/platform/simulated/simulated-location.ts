import { PlatformError } from "../channels.ts";
import type { Fix, PositionSource } from "../map/sdk/position-source.ts";
import type { SimulatedPermissions } from "./simulated-permissions.ts";

/** What apps get to know of the phone's place: nothing without its owner's leave, or while location is switched off. */
export class SimulatedLocation implements PositionSource {
  isOn = true;

  constructor(
    private readonly receiver: PositionSource,
    private readonly permissions: SimulatedPermissions,
  ) {}

  async current() {
    await this.permissions.request("locationWhenInUse");
    return this.refusal() ? undefined : this.receiver.current();
  }

  /** Ends by itself when it is refused, as a browser's does. */
  watch(hear: (fix: Fix) => void, fail?: (error: unknown) => void) {
    let end = () => {};
    let isOver = false;
    let told: string | undefined;
    const stop = () => {
      isOver = true;
      end();
    };
    const pass = (fix?: Fix) => {
      const refusal = this.refusal();
      if (refusal && refusal.code !== told) fail?.(refusal);
      told = refusal?.code;
      if (told === "PERMISSION_DENIED") stop();
      else if (!refusal && fix) hear(fix);
    };
    void this.permissions.request("locationWhenInUse").then(() => {
      if (isOver) return;
      pass();
      if (!isOver) end = this.receiver.watch(pass);
    });
    return stop;
  }

  private refusal() {
    if (this.permissions.answerTo("locationWhenInUse") !== "granted") {
      return new PlatformError("PERMISSION_DENIED", "User denied Geolocation");
    }
    return this.isOn ? undefined : new PlatformError("POSITION_UNAVAILABLE", "Location is switched off");
  }
}
