import { distanceTo } from "../../../positioning/distance-and-bearing.ts";
import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import { arrivalAccuracy } from "../../../positioning/counts-as-here.ts";
import type { TransitInfo } from "../journey/transit-info.ts";
import { fasterThanWalking } from "../walk/whereabouts/off-route-check.ts";

/** In metres: so near, one waits at a stop, also where the map SDK still counts steps. */
const atStop = 50;
/** In metres: so near, the bus halts before anything can be told of it. */
const halting = 150;
/** So many positions in a row make it true. */
const fixes = 3;

/** Finds out on a walk between two rides that somebody has got on without a tap, or has tapped while they still ride. */
export class RideWatch {
  private isAtStop = false;
  private onNext = 0;
  private onLast = 0;
  private last = { timestamp: -1, metres: 0 };

  constructor(
    private readonly before: TransitInfo | undefined,
    private readonly after: TransitInfo | undefined,
  ) {}

  /** `hasArrived`: the map SDK has led them to the next ride's stop. */
  locate(location: LocationData, hasArrived: boolean): "next" | "last" | undefined {
    const { accuracy, speed, timestamp, lat: latitude, lng: longitude } = location;
    // Guidance tells a position again and again: it counts once.
    if (timestamp === this.last.timestamp) return undefined;
    const isExact = accuracy <= arrivalAccuracy;
    const rides = isExact && speed >= fasterThanWalking;
    const metresTo = (ride: TransitInfo | undefined, stop: "departureStop" | "arrivalStop") =>
      ride && ride.type !== "subway" ? distanceTo({ latitude, longitude }, ride[stop].location) : undefined;

    const toNext = metresTo(this.after, "departureStop") ?? 0;
    this.isAtStop ||= hasArrived || (isExact && toNext <= atStop);
    this.onNext = rides && this.isAtStop && toNext > atStop ? this.onNext + 1 : 0;

    const metres = metresTo(this.before, "arrivalStop") ?? 0;
    this.onLast = rides && metres > halting && metres < this.last.metres ? this.onLast + 1 : 0;
    this.last = { timestamp, metres };
    return this.onNext === fixes ? "next" : this.onLast === fixes ? "last" : undefined;
  }
}
