import { distanceTo } from "../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { SubPoi } from "../../positioning/map-sdk/poi-result.ts";

/** What tells one place from another. */
export type PlaceIdentity = {
  /** The map's own id, or what stands in its place. */
  readonly id?: string | undefined;
  readonly name: string;
  readonly address?: string | undefined;
  readonly location: LatLng;
};

/** A time, a pair of coordinates and "current_location" stand where places without an id of the map need one. */
const noMapId = /^(?:\d{10}|\d{13}|-?[\d.]+_-?[\d.]+|current_location|)$/;
/** In metres: coordinates come rounded from some sources. */
const samePoint = 0.5;

/** The id under which the map knows a place, if it does. Nothing else may be sent to it as an id. */
export const mapIdOf = (id: string | undefined) => (id === undefined || noMapId.test(id) ? undefined : id);

/** Where both have an id of the map, it decides. Else the same point counts, or the same name at the same address. */
export function isSamePlace(one: PlaceIdentity, other: PlaceIdentity) {
  const [id, otherId] = [mapIdOf(one.id), mapIdOf(other.id)];
  if (id && otherId) return id === otherId;
  if (distanceTo(one.location, other.location) < samePoint) return true;
  return !!one.address && one.address === other.address && one.name === other.name;
}

export const identityOfSubPoi = ({ id, name, address, lat, lng }: SubPoi): PlaceIdentity => ({
  id,
  name,
  address,
  location: { latitude: lat, longitude: lng },
});

/** The map SDK writes what has no coordinates as 0, 0. */
export const isSomewhere = ({ latitude, longitude }: LatLng) =>
  Number.isFinite(latitude) && Number.isFinite(longitude) && (latitude !== 0 || longitude !== 0);
