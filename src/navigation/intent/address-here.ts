import type { LocationProvider } from "../../positioning/location-provider.ts";
import type { DevicePermissions } from "../../ui/permissions/device-permissions.ts";
import type { LocationSource } from "./intent-executor.ts";

/** In milliseconds: so long a position is that of the present moment. */
const present = 5000;
/** Whoever stood still is still there after this time, if no newer position comes. */
const longestStand = 60_000;
const walkingSpeed = 0.5;
const limits = { withPosition: 2000, without: 10_000 };

/** The address of the place where the user is now: the one that the travel page shows. */
export class AddressHere implements LocationSource {
  constructor(
    private readonly provider: Pick<LocationProvider, "lastLocation" | "onLocation" | "refreshAddress">,
    private readonly permissions: Pick<DevicePermissions, "status">,
  ) {}

  async getOnceLocation() {
    const isAllowed = (await this.permissions.status("location")) === "granted";
    return isAllowed && (await this.hasPosition()) ? this.provider.refreshAddress() : undefined;
  }

  private async hasPosition() {
    const { lastLocation: last } = this.provider;
    const age = last ? Date.now() - last.timestamp : Infinity;
    if (age < present) return true;
    const isStanding = age < longestStand && last!.speed <= walkingSpeed;
    return (await this.nextPosition(isStanding ? limits.withPosition : limits.without)) || isStanding;
  }

  /** Whether one comes in time that is newer than the last. */
  private nextPosition(limit: number) {
    const before = this.provider.lastLocation?.timestamp;
    return new Promise<boolean>((resolve) => {
      const end = (hasCome: boolean) => {
        clearTimeout(timer);
        leave();
        resolve(hasCome);
      };
      const timer = setTimeout(() => end(false), limit);
      const leave = this.provider.onLocation(
        ({ timestamp }) => timestamp !== before && end(true),
        () => end(false),
      );
    });
  }
}
