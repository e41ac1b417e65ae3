import type { LocationData } from "./map-sdk/location-data.ts";

/** In metres: with a larger error nobody can say that the user stands at a place. */
export const arrivalAccuracy = 50;

/** In metres a second: so slowly positions waver by themselves. */
export const isResting = ({ speed }: Pick<LocationData, "speed">) => speed <= 0.5;

/**
 * The one rule for the whole app: so many milliseconds a position tells where its owner is. A bus is soon elsewhere; who
 * rests may have set out since, unless the phone feels that they haven't.
 */
export function countsFor(location: Pick<LocationData, "speed">) {
  if (location.speed > 3) return 5000;
  return isResting(location) ? 20_000 : 10_000;
}

/** Whether the phone's own position, and with it its address, is that of the present moment. */
export const isFixOfNow = (location: LocationData) =>
  location.gpsValid && Date.now() - location.timestamp <= countsFor(location);

/** Whether `effectivePoint` tells where the user is now. Guidance may know that before the next fix comes. */
export function isOfNow(location: LocationData) {
  const { mode, routeAttached } = location;
  const isLed = mode === "navigation" && routeAttached !== undefined;
  return isFixOfNow(isLed ? { ...location, timestamp: routeAttached.timestamp.getTime() } : location);
}
