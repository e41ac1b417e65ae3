import type { LatLng } from "./map-sdk/lat-lng.ts";

const earthRadius = 6_371_000;
const radians = (degrees: number) => (degrees * Math.PI) / 180;
const modulo = (value: number, by: number) => ((value % by) + by) % by;

/** Great-circle metres between two points in degrees: the one distance of the whole app. */
export function haversineDistance(latitude1: number, longitude1: number, latitude2: number, longitude2: number) {
  const h =
    Math.sin(radians(latitude2 - latitude1) / 2) ** 2 +
    Math.cos(radians(latitude1)) * Math.cos(radians(latitude2)) * Math.sin(radians(longitude2 - longitude1) / 2) ** 2;
  return 2 * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h)) * earthRadius;
}

export const distanceTo = (from: LatLng, to: LatLng) =>
  haversineDistance(from.latitude, from.longitude, to.latitude, to.longitude);

/** The direction in which one sets out from one point to another: degrees clockwise from north, 0 to 360. */
export function bearingTo(from: LatLng, to: LatLng) {
  const [start, end] = [radians(from.latitude), radians(to.latitude)];
  const across = radians(to.longitude - from.longitude);
  const east = Math.sin(across) * Math.cos(end);
  const north = Math.cos(start) * Math.sin(end) - Math.sin(start) * Math.cos(end) * Math.cos(across);
  return modulo((Math.atan2(east, north) * 180) / Math.PI + 360, 360);
}

/** The same angle within -180 (left out) to 180. As a difference of bearings it is positive to the right. */
export function normalizeAngle(degrees: number) {
  const positive = modulo(degrees, 360);
  return positive > 180 ? positive - 360 : positive;
}
