import {
  bearing,
  between,
  crossingOf,
  distance,
  distancesAlong,
  nearestOnLine,
  nearestOnPiece,
  type Point,
  simplify,
  turn,
} from "../geometry.ts";
import { rules } from "../route-rules.ts";

/** A corner of the straightened way, and where it lies on the mapped one. */
export type Vertex = { at: Point; along: number };

/**
 * The way as people would draw it: few long legs whose angles are the turns one really makes. `widthAt` tells how wide the
 * widest street is between two distances along it: from its middle to its pavement nobody turns. Over a road nobody
 * goes out to where the legs around the crossing would meet: that lies among the cars.
 */
export function straighten(
  points: readonly Point[],
  widthAt: (from: number, to: number) => number,
  isOverRoad: (from: Vertex, to: Vertex) => boolean,
): Vertex[] {
  const along = distancesAlong(points);
  let way: Vertex[] = simplify(points, rules.wobble).map((i) => ({ at: points[i]!, along: along[i]! }));
  /** How far the mapped points between two vertices lie from a new line between them. */
  const strays = (line: readonly Vertex[]): number => {
    const [first, last] = [line[0]!, line.at(-1)!];
    let worst = 0;
    for (let i = 0; i < points.length; i++) {
      if (along[i]! <= first.along || along[i]! >= last.along) continue;
      const near = line.slice(1).map((vertex, leg) => nearestOnPiece(points[i]!, line[leg]!.at, vertex.at).distance);
      worst = Math.max(worst, Math.min(...near));
    }
    return worst;
  };
  /** How far a vertex lies from the mapped way: around a hairpin its legs meet far beyond where one turns. */
  const away = (corner: Point, from: Vertex, to: Vertex): number =>
    nearestOnLine(corner, points, along, { from: from.along, to: to.along }).distance;
  const settled = new Set<Vertex>();
  for (;;) {
    let at = -1;
    let shortest = rules.shortLeg;
    for (let i = 1; i < way.length - 2; i++) {
      const length = distance(way[i]!.at, way[i + 1]!.at);
      if (length >= shortest || settled.has(way[i]!)) continue;
      shortest = length;
      at = i;
    }
    if (at < 0) break;
    const [a, b, c, d] = way.slice(at - 1, at + 3) as [Vertex, Vertex, Vertex, Vertex];
    const angle = turn(bearing(a.at, b.at), bearing(b.at, c.at));
    const same = Math.abs(turn(bearing(a.at, b.at), bearing(c.at, d.at))) < 30;
    const aside = Math.abs(Math.sin((angle * Math.PI) / 180) * shortest);
    const toPavement = widthAt(b.along, c.along) / 2 + rules.wobble;
    if (same && Math.abs(angle) >= rules.turn && aside > toPavement) {
      settled.add(b);
      continue;
    }
    // Instead of the short leg b-c: one corner where the neighbours meet, one of its ends, or nothing.
    const corner = meeting(a.at, b.at, c.at, d.at);
    // Between a turn and one back, the short leg is no rounded corner.
    const isRound = angle * turn(bearing(b.at, c.at), bearing(c.at, d.at)) > 0;
    const isCorner = corner !== undefined && isRound && away(corner, a, d) <= rules.corner && !isOverRoad(b, c);
    const choices: { middle: Vertex[]; limit: number }[] = [
      { middle: [], limit: rules.jog },
      { middle: [b], limit: rules.jog },
      { middle: [c], limit: rules.jog },
      ...(isCorner ? [{ middle: [{ at: corner, along: (b.along + c.along) / 2 }], limit: rules.corner }] : []),
    ];
    // Going on the same way a little to the side: spread over the legs around it, the step aside is no turn.
    if (same && aside < Math.max(rules.shift, toPavement)) {
      const before = towards(b, a);
      const after = towards(c, d);
      choices.push({ middle: [before, after], limit: Infinity });
    }
    const best = choices
      .map(({ middle, limit }) => ({ middle, over: limit === Infinity ? 0.99 : strays([a, ...middle, d]) / limit }))
      .reduce((least, choice) => (choice.over < least.over ? choice : least));
    if (best.over <= 1) way.splice(at, 2, ...best.middle);
    else settled.add(b);
  }
  if (way.length > 2 && distance(way[0]!.at, way[1]!.at) < rules.stub) way = way.slice(1);
  if (way.length > 2 && distance(way.at(-2)!.at, way.at(-1)!.at) < rules.stub) way = way.slice(0, -1);
  return way;
}

/** The point 25 m from one vertex towards another, or two thirds of the way. */
function towards(from: Vertex, to: Vertex): Vertex {
  const share = Math.min(25 / (distance(from.at, to.at) || 1), 0.67);
  return { at: between(from.at, to.at, share), along: from.along + (to.along - from.along) * share };
}

/** Where the lines a-b and d-c meet, when that is a corner near b and c. */
function meeting(a: Point, b: Point, c: Point, d: Point): Point | undefined {
  const reach = 30;
  const beyond = (from: Point, to: Point): Point => between(from, to, 1 + reach / (distance(from, to) || 1));
  const found = crossingOf(a, beyond(a, b), d, beyond(d, c));
  return found && between(a, beyond(a, b), found.first);
}
