import { distanceTo } from "../../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";

/** So far from where they stood, and than positions are exact, somebody has walked, whether or not steps were counted. */
const elsewhere = 15;

/** Where somebody is. Between houses positions waver: while nobody walks, the mean of them is nearest to the truth. */
export class SteadyPlace {
  mean: LatLng | undefined;
  private count = 0;
  private hasWalked = false;

  stepTaken() {
    this.hasWalked = true;
  }

  add(position: LatLng, accuracy: number) {
    const isElsewhere = this.mean && distanceTo(this.mean, position) > Math.max(elsewhere, 2 * accuracy);
    // Until there is a position after the last step, the one before it is the best there is.
    if (!this.mean || this.hasWalked || isElsewhere) {
      this.mean = position;
      this.count = 1;
      this.hasWalked = false;
      return;
    }
    this.count++;
    const { latitude, longitude } = this.mean;
    this.mean = {
      latitude: latitude + (position.latitude - latitude) / this.count,
      longitude: longitude + (position.longitude - longitude) / this.count,
    };
  }
}
