import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { effectivePoint, type LocationData } from "../../positioning/map-sdk/location-data.ts";
import { withTimeLimit } from "../../platform/time-limit.ts";

const fixLimit = 10_000;

/** Where the user is, for those who look for places. */
export class Whereabouts {
  constructor(
    private readonly provider: { readonly lastLocation?: LocationData | undefined },
    private readonly map: Pick<AmapNativeService, "getOnceLocation" | "reGeocodeWithCachedLocation">,
  ) {}

  /** The newest that is known, or what the page was opened with. */
  known(given?: LocationData) {
    return this.provider.lastLocation ?? given;
  }

  /** Asks the phone when nothing is known yet. */
  async point(given?: LocationData, timeLimit = fixLimit) {
    const location = this.known(given) ?? (await inTime(this.map.getOnceLocation(), timeLimit));
    return location && effectivePoint(location);
  }

  async city(given?: LocationData) {
    return this.known(given)?.city || (await inTime(this.map.reGeocodeWithCachedLocation()))?.city || undefined;
  }
}

/** Without an answer in time the user is somewhere unknown. */
const inTime = <T>(answer: Promise<T>, limit = fixLimit) =>
  withTimeLimit(answer, limit, "The position").catch(() => undefined);
