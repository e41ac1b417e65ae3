import { bearingTo, distanceTo } from "../../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import type { RouteInfo } from "../../../positioning/map-sdk/route-info.ts";
import type { PreviewSegment } from "./preview-segment.ts";

/** What can be chosen besides the stretches, which go by their index; the arrival follows the last one. */
export const summaryItem = -3;
export const startItem = -1;

/** A place on the map, seen as by somebody who walks there. */
export type Sight = { readonly at: LatLng; readonly heading: number; readonly zoom: number };

/** What the map shows of a chosen item; nothing for the summary, which stands for the whole way. */
export function sightOf(
  item: number,
  { polyline, destinationLocation }: Pick<RouteInfo, "polyline" | "destinationLocation">,
  segments: readonly PreviewSegment[],
): Sight | undefined {
  if (item === summaryItem) return undefined;
  if (item === segments.length) {
    const [end, ...before] = polyline.toReversed();
    const last = end && before.find((point) => isApart(point, end));
    return { at: destinationLocation, heading: last ? bearingTo(last, end) : 0, zoom: 18 };
  }
  const segment = segments[item];
  const [at, ...ahead] = segment ? segment.links.flatMap(({ points }) => points) : polyline;
  const aim = at && ahead.find((point) => isApart(point, at));
  return at && { at, heading: aim ? bearingTo(at, aim) : 0, zoom: segment ? zoomFor(segment.distance) : 18 };
}

/** The same place may stand there twice. */
const isApart = (one: LatLng, other: LatLng) => distanceTo(one, other) > 0.1;

function zoomFor(metres: number) {
  if (metres < 50) return 19.5;
  if (metres < 100) return 19;
  return metres < 200 ? 18.5 : 18;
}
