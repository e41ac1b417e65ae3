import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { VisitedPlace } from "../places/search-history-item.ts";

const longestAgo = 30 * 24 * 3600_000;
const pointKey = ({ latitude, longitude }: LatLng) => `${latitude.toFixed(5)},${longitude.toFixed(5)}`;

/** The places that the user has lately looked at, by their ids and by where they are. */
export class RecentPlaces {
  private readonly keys: ReadonlySet<string>;

  constructor(visited: readonly VisitedPlace[] = [], now = Date.now()) {
    const recent = visited.filter(({ searchedAt }) => now - searchedAt.getTime() <= longestAgo);
    this.keys = new Set(recent.flatMap((place) => [pointKey(place), ...(place.poiId ? [place.poiId] : [])]));
  }

  has = ({ id, location }: PoiResult) => (id !== "" && this.keys.has(id)) || this.keys.has(pointKey(location));

  /** The recent ones first, else in their order. */
  pin(places: readonly PoiResult[]) {
    return [...places.filter(this.has), ...places.filter((place) => !this.has(place))];
  }
}
