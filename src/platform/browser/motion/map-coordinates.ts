import type { LatLng } from "../../map/engine/geometry.ts";

/** Receivers tell WGS-84; the app counts in the map SDK's shifted coordinates. What shifts them loads with the first position. */
export async function toMapCoordinates<T extends LatLng>(fix: T): Promise<T> {
  const { default: gcoord } = await import("gcoord");
  const [longitude, latitude] = gcoord.transform([fix.longitude, fix.latitude], gcoord.WGS84, gcoord.GCJ02);
  return { ...fix, longitude, latitude };
}
