import Flatbush from "flatbush";
import {
  bearing,
  between,
  lineDifference,
  nearestOnPiece,
  type Point,
} from "../../src/platform/map/engine/geometry.ts";
import type { Draft } from "./mapped-lines.ts";

export type Piece = { edge: Draft; a: Point; b: Point };
export function indexPieces(list: Draft[]): (p: Point, reach: number) => Piece[] {
  const pieces = list.flatMap((edge) => edge.points.slice(1).map((b, i): Piece => ({ edge, a: edge.points[i]!, b })));
  if (pieces.length === 0) return () => [];
  const index = new Flatbush(pieces.length);
  for (const { a, b } of pieces) {
    index.add(Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[0], b[0]), Math.max(a[1], b[1]));
  }
  index.finish();
  return ([x, y], reach) => index.search(x - reach, y - reach, x + reach, y + reach).map((i) => pieces[i]!);
}
/** The nearest piece that runs the same way as a-b beside its middle. */
export function beside(
  a: Point,
  b: Point,
  near: (p: Point, reach: number) => Piece[],
  reach: number,
): Piece | undefined {
  const middle = between(a, b, 0.5);
  const heading = bearing(a, b);
  let best: Piece | undefined;
  let least = Infinity;
  for (const piece of near(middle, reach + 11)) {
    const away = nearestOnPiece(middle, piece.a, piece.b).distance - piece.edge.width / 2;
    if (away >= Math.min(reach, least) || lineDifference(heading, bearing(piece.a, piece.b)) > 25) continue;
    best = piece;
    least = away;
  }
  return best;
}
