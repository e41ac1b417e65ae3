import { pageRoute } from "../../core/page-route.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { JourneyType } from "../guidance/journey/journey.ts";

/** A way that somebody wants. */
export type WayWish = {
  readonly place: PoiResult;
  readonly currentLocation?: LocationData | undefined;
  /** Without one it begins where the user is. */
  readonly origin?: PoiResult | undefined;
  /** On foot, unless it says otherwise. */
  readonly journeyType?: JourneyType;
  /** Says when there is something to choose: for those who haven't pressed their way here. */
  readonly announceOnLoad?: boolean;
};

export const routeConfirmRoute = pageRoute<WayWish>("/route-confirm");

export type EndpointSearch = {
  readonly label: "起点" | "终点";
  readonly currentLocation?: LocationData | undefined;
};

/** Closes with the place that was chosen. */
export const endpointSearchRoute = pageRoute<EndpointSearch, PoiResult>("/endpoint-search");
