import { readFileSync } from "node:fs";
import gcoord from "gcoord";
import { distancesAlong, type LatLng, pointAt, Projection } from "../../src/platform/map/engine/geometry.ts";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";

const map = new URL("../../assets/map/town.json", import.meta.url);
/** On the invented town's great street. */
const start = { latitude: 31.1969, longitude: 120.1235 };

/** What the phone's receiver tells on the way to a place, one fix a second, in WGS-84: "latitude longitude" a line. */
export function fixesTo(name: string, metresPerSecond: number) {
  const engine = new MapEngine(JSON.parse(readFileSync(map, "utf8")) as MapFile);
  const place = engine.search(name, start)[0]!;
  const [route] = engine.routes(start, place, { most: 1, placeId: place.id });
  const projection = new Projection(start);
  const line = [start, ...route!.polyline].map((at: LatLng) => projection.toPoint(at));
  const along = distancesAlong(line);
  const fixes: string[] = [];
  for (let metres = 0; metres < along.at(-1)!; metres += metresPerSecond) {
    const { latitude, longitude } = projection.toLatLng(pointAt(line, along, metres));
    fixes.push(gcoord.transform([longitude, latitude], gcoord.GCJ02, gcoord.WGS84).toReversed().join(" "));
  }
  return fixes.join("\n");
}
