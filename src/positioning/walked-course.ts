import { isResting } from "./counts-as-here.ts";
import type { LocationData } from "./map-sdk/location-data.ts";

/** Where somebody walks to, in degrees. Phones that don't know it say 0. */
export function walkedCourse(location: Pick<LocationData, "speed" | "bearing">) {
  return isResting(location) || location.bearing === 0 ? undefined : location.bearing;
}
