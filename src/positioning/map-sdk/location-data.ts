import * as z from "zod/mini";
import { printed, printedReal } from "../../core/printed-form.ts";
import type { LatLng } from "./lat-lng.ts";
import { anyText, real, text, whole } from "./map-fields.ts";

/** `gps`: a fix of the map SDK. `navigation`: a position that guidance has put onto the way. */
export type LocationMode = "gps" | "navigation";

export type RoadIntersection = { readonly distance: number; readonly firstName: string; readonly secondName: string };

/** Where guidance has put the user on the way. */
export type RouteAttachedLocation = {
  readonly lat: number;
  readonly lng: number;
  readonly bearing: number;
  /** Metres a second. */
  readonly speed: number;
  readonly road: string;
  readonly timestamp: Date;
};

const addressFields = {
  address: anyText,
  city: anyText,
  citycode: anyText,
  district: anyText,
  township: anyText,
  neighborhood: anyText,
  building: anyText,
  street: anyText,
  poiName: anyText,
};
export type AddressParts = { readonly [Part in keyof typeof addressFields]?: string };
export const addressParts = Object.keys(addressFields) as readonly (keyof AddressParts)[];

/** Where the user is. */
export type LocationData = AddressParts & {
  readonly lat: number;
  readonly lng: number;
  /** Metres. */
  readonly accuracy: number;
  readonly altitude: number;
  /** Metres a second. */
  readonly speed: number;
  readonly bearing: number;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
  /** The nearest crossings; none when there are none. */
  readonly roadinters?: readonly RoadIntersection[];
  readonly mode: LocationMode;
  readonly routeAttached?: RouteAttachedLocation;
  readonly gpsValid: boolean;
};

const intersection = z.pipe(
  z.object({
    distance: real,
    firstName: text,
    secondName: text,
    direction: z.nullish(z.string()),
    latitude: z.nullish(z.number()),
    longitude: z.nullish(z.number()),
  }),
  z.transform(({ distance, firstName, secondName }): RoadIntersection => ({ distance, firstName, secondName })),
);

const sdkLocation = z.pipe(
  z.object({
    latitude: real,
    longitude: real,
    accuracy: real,
    altitude: real,
    speed: real,
    bearing: real,
    timestamp: whole,
    ...addressFields,
    roadinters: z.pipe(
      z.nullish(z.array(intersection)),
      z.transform((list) => (list && list.length > 0 ? list : undefined)),
    ),
  }),
  z.transform(({ latitude, longitude, ...location }): LocationData => {
    return { lat: latitude, lng: longitude, ...location, mode: "gps", gpsValid: true };
  }),
);

/** Reads a location of the map SDK. Fails when a field is of the wrong kind. */
export const parseMapSdkLocation = (map: unknown): LocationData => sdkLocation.parse(map);

type Changes = AddressParts & Partial<Pick<LocationData, "mode" | "gpsValid" | "routeAttached">>;

/** A copy with some parts replaced. `routeAttached: undefined` takes it away; other parts that are undefined stay. */
export function copyMapSdkLocation(location: LocationData, changes: Changes): LocationData {
  const given = Object.entries(changes).filter(([, value]) => value !== undefined);
  const attached = "routeAttached" in changes ? { routeAttached: changes.routeAttached } : {};
  return { ...location, ...(Object.fromEntries(given) as Changes), ...attached };
}

/** Where the user counts as being: on the way while guidance leads, else where the fix is. */
export function effectivePoint({ lat, lng, mode, routeAttached }: LocationData): LatLng {
  const place = mode === "navigation" && routeAttached ? routeAttached : { lat, lng };
  return { latitude: place.lat, longitude: place.lng };
}

type Place = Pick<LocationData, "lat" | "lng">;

/** The place on the way when that is preferred, and nothing without one; else the fix's own. */
export function pointPreferringRoute(
  location: Place & { readonly routeAttached?: Place | undefined },
  prefersRoute: boolean,
): LatLng | undefined {
  const place = prefersRoute ? location.routeAttached : location;
  return place && { latitude: place.lat, longitude: place.lng };
}

export const printRoadIntersection = ({ distance, firstName, secondName }: RoadIntersection) =>
  `${firstName}×${secondName}(${Math.round(distance)}m)`;

const printRouteAttachedLocation = ({ lat, lng, road }: RouteAttachedLocation) =>
  `RouteAttachedLocation(lat: ${printedReal(lat)}, lng: ${printedReal(lng)}, road: ${road})`;

export function printLocation({ lat, lng, address, mode, gpsValid, routeAttached }: LocationData) {
  const attached = routeAttached ? printRouteAttachedLocation(routeAttached) : "null";
  const place = `lat: ${printedReal(lat)}, lng: ${printedReal(lng)}, address: ${printed(address)}`;
  return `LocationData(${place}, mode: LocationMode.${mode}, gpsValid: ${gpsValid}, routeAttached: ${attached})`;
}
