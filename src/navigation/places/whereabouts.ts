import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { isOfNow } from "../../positioning/counts-as-here.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import { effectivePoint, type LocationData } from "../../positioning/map-sdk/location-data.ts";
import { withTimeLimit } from "../../platform/waiting/time-limit.ts";

const fixLimit = 10_000;

/** Where the user is, for those who look for places. */
export class Whereabouts {
  /** What the phone answered while nobody else follows the user's way. */
  private asked: LocationData | undefined;

  constructor(
    private readonly provider: Partial<Pick<LocationProvider, "here">>,
    private readonly map: Pick<AmapNativeService, "getOnceLocation">,
  ) {}

  /** The position that still counts, if there is one. A page may have been opened with one long ago. */
  known(given?: LocationData) {
    return this.provider.here ?? [this.asked, given].find((location) => location && isOfNow(location));
  }

  /** Asks the phone when nothing recent is known. Without an answer in time the user is somewhere unknown. */
  async find(given?: LocationData, timeLimit = fixLimit) {
    const known = this.known(given);
    if (known) return known;
    const fix = this.map.getOnceLocation().then((found) => {
      if (found) this.asked = found;
      return found;
    });
    return (await withTimeLimit(fix, timeLimit, "The position").catch(() => undefined)) ?? this.known(given);
  }

  async point(given?: LocationData, timeLimit = fixLimit) {
    const location = await this.find(given, timeLimit);
    return location && effectivePoint(location);
  }
}
