import type { PageOpener } from "../../core/page-route.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { JourneyType } from "../voice-button/navigation-action.ts";
import { placeRoute, type ShownPlace } from "./place-route.ts";

/** A way that somebody wants. Without an origin it begins where the user is. */
export type WayWish = ShownPlace & {
  readonly origin?: PoiResult | undefined;
  readonly journeyType?: JourneyType;
};

/** Everything that leads to a way goes through here. As long as no ways can be planned, it leads to the place's page. */
export const leadToPlace = (pages: PageOpener, { place, currentLocation }: WayWish) =>
  pages.open(placeRoute, { place, currentLocation });
