import { distanceTo } from "../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { PoiResult, SubPoi } from "../../positioning/map-sdk/poi-result.ts";

const mostNearest = 3;
const isParking = ({ subTypeDes }: SubPoi) => subTypeDes?.includes("停车") ?? false;

/** The nearest entrances first, car parks last. `nearest` is known only with a position. */
export function orderSubPlaces(subPois: readonly SubPoi[], position: LatLng | undefined) {
  const entrances = subPois.filter((part) => !isParking(part));
  const away = ({ lat, lng }: SubPoi) => (position ? distanceTo(position, { latitude: lat, longitude: lng }) : 0);
  const nearest = position ? entrances.toSorted((a, b) => away(a) - away(b)).slice(0, mostNearest) : [];
  const others = entrances.filter((part) => !nearest.includes(part));
  return { ordered: [...nearest, ...others, ...subPois.filter(isParking)], nearest: nearest[0] };
}

export const subPlaceName = ({ sname, name }: SubPoi) => sname || name;

/** An entrance as a place of its own: what isn't known of it is what is known of the whole. */
export const placeOfSubPoi = (main: PoiResult, part: SubPoi): PoiResult => {
  // An entrance may lie far from the middle of the place, to which the distance was measured.
  const { subPois: _, distance: __, ...whole } = main;
  return {
    ...whole,
    id: part.id,
    name: `${main.name}（${subPlaceName(part)}）`,
    address: part.address || main.address,
    location: { latitude: part.lat, longitude: part.lng },
  };
};
