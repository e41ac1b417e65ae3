import { haversine } from "../platform/map/engine/geometry.ts";
import type { LatLng } from "./map-sdk/lat-lng.ts";

const radians = (degrees: number) => (degrees * Math.PI) / 180;
const modulo = (value: number, by: number) => ((value % by) + by) % by;

/** Great-circle metres between two points in degrees: the one distance of the whole app. */
export const distanceTo: (from: LatLng, to: LatLng) => number = haversine;

export const haversineDistance = (latitude1: number, longitude1: number, latitude2: number, longitude2: number) =>
  haversine({ latitude: latitude1, longitude: longitude1 }, { latitude: latitude2, longitude: longitude2 });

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
