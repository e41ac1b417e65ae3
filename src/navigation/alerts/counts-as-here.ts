import type { LocationData } from "../../positioning/map-sdk/location-data.ts";

/** In milliseconds: where the user was before then may be another place. */
const oldest = 10_000;
/** In metres: with a larger error nobody can say that the user stands at a place. */
export const arrivalAccuracy = 50;

/** Whether a position tells where the user is now. Guidance goes on telling its own while no fix comes. */
export function isOfNow({ timestamp, mode, routeAttached, gpsValid }: LocationData) {
  const time = mode === "navigation" && routeAttached ? routeAttached.timestamp.getTime() : timestamp;
  return gpsValid && Date.now() - time <= oldest;
}
