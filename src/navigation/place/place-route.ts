import { pageRoute } from "../../core/page-route.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";

export type ShownPlace = { readonly place: PoiResult; readonly currentLocation?: LocationData | undefined };

export const placeRoute = pageRoute<ShownPlace>("/place");
export const placeMapRoute = pageRoute<{ name: string; latitude: number; longitude: number }>("/placeMap");
