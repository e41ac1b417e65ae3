import type { LatLng } from "../../../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../../../positioning/map-sdk/location-data.ts";
import { walkedCourse } from "../../../../positioning/walked-course.ts";

/** The errors of so many positions in a row are one error: what changes within them was walked. */
const alike = 25;
/** Positions less exact than this put nothing right. */
const exactEnough = 30;
/** Then only the positions show it, and each of them shows more. */
const alikeAtRest = 6;
/** Seconds without a position after which nobody knows where they have walked. */
const lost = 10;
/** So many positions back it is known how they have come here. */
const remembered = 30;
const metresPerDegree = 111_195;

type Seen = Pick<LocationData, "lat" | "lng" | "accuracy" | "speed" | "bearing" | "timestamp">;

/**
 * Where somebody is by how they walk. A position errs for half a minute in the same way, and leaps; pace and course hardly
 * do, so they carry the place on, and the positions only put it right little by little.
 */
export class WalkedTrack {
  at: LatLng | undefined;
  /** In degrees, the last one first. */
  private steps: LatLng[] = [];
  private count = 0;
  private last = 0;

  see(location: Seen) {
    const { lat, lng, accuracy, speed, timestamp } = location;
    const seconds = (timestamp - this.last) / 1000;
    this.last = timestamp;
    if (!this.at || seconds > lost) {
      this.count = 1;
      this.steps = [];
      this.at = { latitude: lat, longitude: lng };
      return;
    }
    const bearing = walkedCourse(location);
    const isWalking = bearing !== undefined;
    const [course, metres] = isWalking ? [(bearing * Math.PI) / 180, speed * seconds] : [0, 0];
    const east = metresPerDegree * Math.cos((lat * Math.PI) / 180);
    const step = {
      latitude: (Math.cos(course) * metres) / metresPerDegree,
      longitude: (Math.sin(course) * metres) / east,
    };
    this.steps = [step, ...this.steps].slice(0, remembered);
    const [latitude, longitude] = [this.at.latitude + step.latitude, this.at.longitude + step.longitude];
    const share = accuracy > exactEnough ? 0 : 1 / Math.min(++this.count, isWalking ? alike : alikeAtRest);
    this.at = {
      latitude: latitude + (lat - latitude) * share,
      longitude: longitude + (lng - longitude) * share,
    };
  }

  /** The places that they have come by, seen from where they are believed to be now: no position's error is in between. */
  get cameBy() {
    let { latitude = 0, longitude = 0 } = this.at ?? {};
    return this.steps.map((step) => {
      [latitude, longitude] = [latitude - step.latitude, longitude - step.longitude];
      return { latitude, longitude };
    });
  }
}
