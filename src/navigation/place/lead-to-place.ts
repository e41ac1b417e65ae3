import type { PageOpener } from "../../core/page-route.ts";
import { distanceTo } from "../../positioning/distance-and-bearing.ts";
import { effectivePoint } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { JourneyType } from "../voice-button/navigation-action.ts";
import { placeRoute, type ShownPlace } from "./place-route.ts";

/** A way that somebody wants. Without an origin it begins where the user is. */
export type WayWish = ShownPlace & {
  readonly origin?: PoiResult | undefined;
  readonly journeyType?: JourneyType;
};

/** Everything that leads to a way goes through here. As long as no ways can be planned, it leads to the place's page. */
export function leadToPlace(pages: PageOpener, { place, currentLocation }: WayWish) {
  const distance = currentLocation && Math.trunc(distanceTo(effectivePoint(currentLocation), place.location));
  return pages.open(placeRoute, { place: { ...place, ...(distance && { distance }) }, currentLocation });
}
