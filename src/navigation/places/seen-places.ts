import { print } from "../../core/print.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { isSomewhere } from "./same-place.ts";

/** The places that the user has been given already. */
export class SeenPlaces {
  private readonly ids = new Set<string>();
  private readonly points = new Set<string>();

  add({ id, location }: PoiResult) {
    if (id) this.ids.add(id);
    this.points.add(pointKey(location));
  }

  /** Those that are places and new, and remembers them. */
  takeNew(places: readonly PoiResult[], what: string) {
    const skipped = { noPoint: 0, id: 0, point: 0 };
    const fresh = places.filter((place) => {
      const reason = this.whyNot(place);
      if (reason) skipped[reason]++;
      else this.points.add(pointKey(place.location));
      if (reason !== "noPoint" && place.id) this.ids.add(place.id);
      return !reason;
    });
    if (fresh.length < places.length) {
      const counts = `无坐标=${skipped.noPoint}, ID重复=${skipped.id}, 坐标重复=${skipped.point}`;
      print(() => `HybridSearch: ${what} - 输入 ${places.length} 条，跳过 ${counts}，输出 ${fresh.length} 条`);
    }
    return fresh;
  }

  get sizes() {
    return `IDs=${this.ids.size}, Coords=${this.points.size}`;
  }

  private whyNot({ id, location }: PoiResult) {
    if (!isSomewhere(location)) return "noPoint";
    if (id && this.ids.has(id)) return "id";
    return this.points.has(pointKey(location)) ? "point" : undefined;
  }
}

const pointKey = ({ latitude, longitude }: LatLng) => `${latitude.toFixed(8)},${longitude.toFixed(8)}`;
