import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { effectivePoint, type LocationData } from "../../positioning/map-sdk/location-data.ts";
import { withTimeLimit } from "../../platform/time-limit.ts";

const fixLimit = 10_000;
const freshFor = 60_000;

/** Where the user is, for those who look for places. */
export class Whereabouts {
  /** What the phone answered while nobody else follows the user's way. */
  private asked: LocationData | undefined;

  constructor(
    private readonly provider: { readonly lastLocation?: LocationData | undefined },
    private readonly map: Pick<AmapNativeService, "getOnceLocation">,
  ) {}

  /** The newest that is known, or what the page was opened with. */
  known(given?: LocationData) {
    const { asked } = this;
    const isFresh = asked && Date.now() - asked.timestamp < freshFor;
    return this.provider.lastLocation ?? (isFresh ? asked : given);
  }

  /** Asks the phone when nothing is known yet. Without an answer in time the user is somewhere unknown. */
  async find(given?: LocationData, timeLimit = fixLimit) {
    const known = this.known(given);
    if (known) return known;
    const fix = this.map.getOnceLocation().then((found) => (this.asked = found ?? this.asked));
    return withTimeLimit(fix, timeLimit, "The position").catch(() => undefined);
  }

  async point(given?: LocationData, timeLimit = fixLimit) {
    const location = await this.find(given, timeLimit);
    return location && effectivePoint(location);
  }
}
