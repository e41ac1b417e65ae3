import { pageRoute } from "../../core/page-route.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";

export type SearchSettings = {
  readonly currentLocation?: LocationData | undefined;
  readonly initialKeyword?: string | undefined;
  /** Looks only around the user. */
  readonly nearbyMode?: boolean;
  /** Looks only around this place. */
  readonly centerPoi?: PoiResult;
  /** What stands there in place of places, if it isn't the usual sentence. */
  readonly nothingFound?: string;
  /** Begins in the box, with the keyboard. */
  readonly autofocus?: boolean;
};

export const searchRoute = pageRoute<SearchSettings>("/search");
