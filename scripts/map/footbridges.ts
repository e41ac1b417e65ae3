import {
  between,
  bearing,
  crossingOf,
  distance,
  lineDifference,
  lineLength,
  type Point,
} from "../../src/platform/map/engine/geometry.ts";
import { beside, indexPieces, type Piece } from "./lines-beside.ts";
import type { Draft } from "./mapped-lines.ts";

/** Leaves only real footbridges and underpasses; the others become plain footways. */
export function checkFootbridges(edges: readonly Draft[]): void {
  // The footway on a street's own bridge, or one over a brook, is nothing to climb. Real ones have stairs; without, they
  // cross a street below or above them, no raised or sunk roadway runs beside them, and they are longer than a gateway.
  const roadwaysNear = indexPieces(edges.filter(({ kind }) => kind === "street" || kind === "road"));
  function crossesStreet(edge: Draft): boolean {
    return edge.points.slice(1).some((b, i) => {
      const a = edge.points[i]!;
      const near = roadwaysNear(between(a, b, 0.5), distance(a, b) / 2 + 1);
      return near.some(
        ({ edge: street, a: c, b: d }) =>
          Math.sign(edge.level - street.level) === Math.sign(edge.level) &&
          lineDifference(bearing(a, b), bearing(c, d)) > 30 &&
          crossingOf(a, b, c, d),
      );
    });
  }
  function besideRoadway({ points, level }: Draft): boolean {
    const onLevel = (p: Point, reach: number): Piece[] =>
      roadwaysNear(p, reach).filter(({ edge }) => Math.sign(edge.level) === Math.sign(level));
    return points.slice(1).some((b, i) => beside(points[i]!, b, onLevel, 15) !== undefined);
  }
  const stairEnds = new Set(
    edges
      .filter(({ kind }) => ["steps", "escalator", "elevator"].includes(kind))
      .flatMap(({ nodes: ids }) => [ids[0]!, ids.at(-1)!]),
  );
  for (const kind of ["footbridge", "underpass"] as const) {
    const open = new Set(edges.filter((edge) => edge.kind === kind));
    for (const first of open) {
      const whole = [first];
      for (const part of whole) {
        open.delete(part);
        for (const other of open) {
          if ([other.nodes[0]!, other.nodes.at(-1)!].some((id) => part.nodes.includes(id))) {
            whole.push(other);
            open.delete(other);
          }
        }
      }
      const length = whole.reduce((metres, { points }) => metres + lineLength(points), 0);
      if (whole.some(({ nodes: ids }) => stairEnds.has(ids[0]!) || stairEnds.has(ids.at(-1)!))) continue;
      if (length > 20 && whole.some(crossesStreet) && !whole.some(besideRoadway)) continue;
      for (const part of whole) part.kind = "footway";
    }
  }
}
