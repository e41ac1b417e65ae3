import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import { effectivePoint, type LocationData } from "../../positioning/map-sdk/location-data.ts";
import { withTimeLimit } from "../../platform/time-limit.ts";

const fixLimit = 10_000;
/** In milliseconds: whoever has got on a train since is somewhere else. */
const freshFor = 60_000;

/** Metres a second. */
const walkingSpeed = 0.5;

const isFresh = ({ timestamp }: LocationData) => Date.now() - timestamp < freshFor;

/** Where the user is, for those who look for places. */
export class Whereabouts {
  /** What the phone answered while nobody else follows the user's way. */
  private asked: LocationData | undefined;

  constructor(
    private readonly provider: Partial<Pick<LocationProvider, "lastLocation" | "runningSince" | "isInSimulationMode">>,
    private readonly map: Pick<AmapNativeService, "getOnceLocation">,
  ) {}

  /** The newest that is known, or what the page was opened with. */
  known(given?: LocationData) {
    const { lastLocation: last, isInSimulationMode = false } = this.provider;
    const asked = this.asked && isFresh(this.asked) ? this.asked : undefined;
    if (asked && !isInSimulationMode && asked.timestamp > (last?.timestamp ?? 0)) return asked;
    return last ?? given;
  }

  /** Asks the phone when nothing recent is known. Without an answer in time the user is somewhere unknown. */
  async find(given?: LocationData, timeLimit = fixLimit) {
    const recent = this.recent(given);
    if (recent) return recent;
    const fix = this.map.getOnceLocation().then((found) => {
      if (found) this.asked = found;
      return found;
    });
    return (await withTimeLimit(fix, timeLimit, "The position").catch(() => undefined)) ?? this.recent(given);
  }

  async point(given?: LocationData, timeLimit = fixLimit) {
    const location = await this.find(given, timeLimit);
    return location && effectivePoint(location);
  }

  private recent(given?: LocationData) {
    const known = this.known(given);
    return known && (isFresh(known) || this.isStillThere(known)) ? known : undefined;
  }

  /** Indoors a phone may tell nothing new for long, though it looks all the time: whoever stood then still stands there. */
  private isStillThere({ speed, timestamp }: LocationData) {
    const { runningSince = Infinity, isInSimulationMode } = this.provider;
    return isInSimulationMode || (speed <= walkingSpeed && timestamp >= runningSince);
  }
}
