import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { RouteInfo } from "../../positioning/map-sdk/route-info.ts";
import type { TransitRoute, TransitStrategy } from "../routes/transit-route.ts";

export type TravelMode = "walking" | "transit";

/** Both lists answer the ends that stand here: new ends empty them. */
export type RouteConfirmState = {
  readonly currentLocation?: LocationData | undefined;
  /** None means the user's own position. */
  readonly originPoi?: PoiResult | undefined;
  readonly destinationPoi: PoiResult;
  readonly travelMode: TravelMode;

  readonly isLoading: boolean;
  /** The sentence in place of the ways on foot. */
  readonly errorMessage?: string | undefined;
  readonly routes: readonly RouteInfo[];
  readonly selectedRouteIndex: number;

  readonly transitPreference: TransitStrategy;
  readonly isTransitLoading: boolean;
  readonly transitError?: string | undefined;
  readonly transitRoutes: readonly TransitRoute[];
  readonly selectedTransitIndex: number;
  /** Where they begin. */
  readonly transitStart?: LatLng | undefined;

  /** What the page has to say now: a new object each time. */
  readonly news?: { readonly text: string } | undefined;
};

export const noWalks = { isLoading: false, errorMessage: undefined, routes: [], selectedRouteIndex: 0 };
export const noTransits = {
  isTransitLoading: false,
  transitError: undefined,
  transitRoutes: [],
  selectedTransitIndex: 0,
  transitStart: undefined,
};

/** What the chosen tab shows. */
export function shownRoutes(state: RouteConfirmState) {
  return state.travelMode === "walking"
    ? { isLoading: state.isLoading, error: state.errorMessage, count: state.routes.length }
    : { isLoading: state.isTransitLoading, error: state.transitError, count: state.transitRoutes.length };
}

export const choiceSentence = ({ name }: PoiResult) => `请选择到${name}的路线`;

export type RouteConfirmEvent =
  | { type: "started" }
  /** Of the tab that is shown. */
  | { type: "routeSelected"; index: number }
  | { type: "endpointsSwapped" }
  | { type: "originChanged" | "destinationChanged"; place: PoiResult }
  | { type: "modeChosen"; mode: TravelMode }
  | { type: "preferenceChosen"; preference: TransitStrategy }
  | { type: "retried" }
  | { type: "walksWanted" }
  | { type: "transitsWanted" };
