import { distanceTo } from "./distance-and-bearing.ts";
import type { LatLng } from "./map-sdk/lat-lng.ts";
import { addressParts, type AddressParts, type LocationData } from "./map-sdk/location-data.ts";

/** Farther away than this, in metres, an address isn't where the user is. */
export const addressReach = 120;

/** An address, and the point that it was asked for. */
export type KnownAddress = { readonly parts: AddressParts; readonly at: LatLng };

export const pointOf = ({ lat, lng }: Pick<LocationData, "lat" | "lng">): LatLng => ({ latitude: lat, longitude: lng });

/** None when the location has no address. */
export const addressOf = (location: LocationData, at = pointOf(location)): KnownAddress | undefined =>
  location.address ? { parts: location, at } : undefined;

/** The location with this address instead of its own: with none when the address lies too far away. */
export function withAddress(location: LocationData, known: KnownAddress | undefined): LocationData {
  const parts = isWithinReach(known, pointOf(location)) ? known!.parts : undefined;
  return { ...location, ...Object.fromEntries(addressParts.map((name) => [name, parts?.[name] || undefined])) };
}

export const isWithinReach = (known: KnownAddress | undefined, point: LatLng, reach = addressReach) =>
  known !== undefined && distanceTo(known.at, point) <= reach;
