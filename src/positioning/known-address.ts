import { distanceTo } from "./distance-and-bearing.ts";
import type { LatLng } from "./map-sdk/lat-lng.ts";
import type { LocationData } from "./map-sdk/location-data.ts";

/** Farther away than this, in metres, an address isn't where the user is. */
export const addressReach = 120;

const partNames = [
  "address",
  "city",
  "citycode",
  "district",
  "township",
  "neighborhood",
  "building",
  "street",
  "poiName",
] as const;
export type AddressParts = Pick<LocationData, (typeof partNames)[number]>;

/** An address, and the point that it was asked for. */
export type KnownAddress = { readonly parts: AddressParts; readonly at: LatLng };

export const pointOf = ({ lat, lng }: LocationData): LatLng => ({ latitude: lat, longitude: lng });

/** None when the location has no address. */
export function addressOf(location: LocationData, at = pointOf(location)): KnownAddress | undefined {
  if (!location.address) return undefined;
  const parts = partNames.flatMap((name) => (location[name] ? [[name, location[name]] as const] : []));
  return { parts: Object.fromEntries(parts) as AddressParts, at };
}

/** The location with this address instead of its own: with none when the address lies too far away. */
export function withAddress(location: LocationData, known: KnownAddress | undefined): LocationData {
  const bare = Object.fromEntries(
    Object.entries(location).filter(([name]) => !(partNames as readonly string[]).includes(name)),
  ) as unknown as LocationData;
  return isWithinReach(known, pointOf(location)) ? { ...bare, ...known!.parts } : bare;
}

export const isWithinReach = (known: KnownAddress | undefined, point: LatLng, reach = addressReach) =>
  known !== undefined && distanceTo(known.at, point) <= reach;
