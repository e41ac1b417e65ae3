import type { PlatformGround } from "../create-platform.ts";
import { provideWalkNavi } from "./guide/provide-walk-navi.ts";
import { MapSdk } from "./sdk/map-sdk.ts";
import type { HeadingSource, PositionSource } from "./sdk/position-source.ts";
import type { TownMap } from "./town-map.ts";
import { MapViews } from "./view/map-views.ts";

/** Offers the map SDK of a phone with such sensors: its calls and events, and its views. */
export function provideMap(
  { channels, views }: Pick<PlatformGround, "channels" | "views">,
  { address, calls }: TownMap,
  positions: PositionSource,
  headings: HeadingSource,
) {
  const mapSdk = new MapSdk(calls, positions, headings);
  const mapViews = new MapViews(channels, address, positions);
  mapSdk.provide(channels);
  mapViews.provide(views);
  provideWalkNavi(views, { channels, map: calls, maps: mapViews, positions, faults: mapSdk.faults });
  return { mapSdk, mapViews };
}
