import { alongLine, lineSize, type Corners, type Point } from "../corners.ts";

/** Where a line of print was found. */
export type FoundLine = {
  readonly corners: Corners;
  /** Of a bent line: points along its middle, evenly spread from its beginning to its end. */
  readonly spine?: readonly Point[] | undefined;
};

/** A place on a line: how far along it, and how far below its first corner. */
type Place = { readonly across: number; readonly depth: number };

/** In pixels: less is a speck. */
const leastSide = 3;
/** Shorter lines have no room to bend, in parts of their height. */
const shortest = 3;
/** Lines that leave their straight box by less are straight, in parts of their height. */
const straight = 0.12;

/** What the outline of a line of print says about its place. */
export function lineWithin(outline: readonly Point[]): FoundLine | undefined {
  const box = smallestBox(outline);
  if (!box) return undefined;
  const found = bentLine(outline, box) ?? { corners: box };
  const { length, height } = lineSize(found.corners);
  return Math.min(length, height) > leastSide ? { ...found, corners: fromTopLeft(found.corners) } : undefined;
}

/** Its first side is one of the long ones. */
function smallestBox(outline: readonly Point[]): Corners | undefined {
  const hull = hullOf(outline);
  let best: Corners | undefined;
  let leastArea = Infinity;
  hull.forEach((corner, at) => {
    const next = hull[(at + 1) % hull.length]!;
    const side = Math.hypot(next.x - corner.x, next.y - corner.y);
    const [cos, sin] = [(next.x - corner.x) / side, (next.y - corner.y) / side];
    const across = hull.map(({ x, y }) => x * cos + y * sin);
    const depth = hull.map(({ x, y }) => y * cos - x * sin);
    const [left, right] = [Math.min(...across), Math.max(...across)];
    const [top, bottom] = [Math.min(...depth), Math.max(...depth)];
    const area = (right - left) * (bottom - top);
    if (area >= leastArea) return;
    leastArea = area;
    const place = (a: number, d: number) => ({ x: a * cos - d * sin, y: a * sin + d * cos });
    const corners = [place(left, top), place(right, top), place(right, bottom), place(left, bottom)] as const;
    best = right - left >= bottom - top ? corners : [corners[1], corners[2], corners[3], corners[0]];
  });
  return best;
}

function hullOf(points: readonly Point[]): Point[] {
  const sorted = points.toSorted((a, b) => a.x - b.x || a.y - b.y);
  const halfOf = (ordered: readonly Point[]) => {
    const half: Point[] = [];
    for (const point of ordered) {
      while (half.length > 1 && turn(half.at(-2)!, half.at(-1)!, point) <= 0) half.pop();
      half.push(point);
    }
    return half.slice(0, -1);
  };
  return [...halfOf(sorted), ...halfOf(sorted.toReversed())];
}

const turn = (a: Point, b: Point, c: Point) => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);

/** Nothing for a straight one. */
function bentLine(outline: readonly Point[], box: Corners): FoundLine | undefined {
  const [origin] = box;
  const { length, height } = lineSize(box);
  const along = alongLine(box);
  const [cos, sin] = [along.x / length, along.y / length];
  const places = outline.map(({ x, y }): Place => {
    const [right, below] = [x - origin.x, y - origin.y];
    return { across: right * cos + below * sin, depth: below * cos - right * sin };
  });
  const thickness = areaOf(places) / length;
  if (length < shortest * thickness || height < (1 + straight) * thickness) return undefined;
  const count = Math.max(4, Math.round(length / thickness));
  const middles: number[] = [];
  const heights: number[] = [];
  for (let at = 0; at < count; at++) {
    const depths = depthsAt(places, ((at + 0.5) / count) * length);
    const [top, bottom] = [Math.min(...depths), Math.max(...depths)];
    middles.push((top + bottom) / 2);
    heights.push(bottom - top);
  }
  // Letters that reach up or down don't bend their line.
  const smooth = middles.map(
    (middle, at) => (middle * 2 + (middles[at - 1] ?? middle) + (middles[at + 1] ?? middle)) / 4,
  );
  const { start, end } = straightThrough(smooth);
  const ownHeight = heights.toSorted((a, b) => a - b)[Math.floor(count / 2)]!;
  const isBent = smooth.some((middle, at) => {
    return Math.abs(middle - start - ((end - start) * (at + 0.5)) / count) > straight * ownHeight;
  });
  if (!isBent) return undefined;
  const place = (across: number, depth: number): Point => ({
    x: origin.x + across * cos - depth * sin,
    y: origin.y + across * sin + depth * cos,
  });
  const half = ownHeight / 2;
  return {
    corners: [place(0, start - half), place(length, end - half), place(length, end + half), place(0, start + half)],
    spine: smooth.map((middle, at) => place(((at + 0.5) / count) * length, middle)),
  };
}

function areaOf(outline: readonly Place[]) {
  const sum = outline.reduce((total, { across, depth }, at) => {
    const next = outline[(at + 1) % outline.length]!;
    return total + across * next.depth - next.across * depth;
  }, 0);
  return Math.abs(sum) / 2;
}

/** Where the outline is crossed so far along the line. */
function depthsAt(outline: readonly Place[], across: number) {
  return outline.flatMap((from, at) => {
    const to = outline[(at + 1) % outline.length]!;
    if (from.across > across === to.across > across) return [];
    return [from.depth + ((to.depth - from.depth) * (across - from.across)) / (to.across - from.across)];
  });
}

/** Where the straight line that is nearest to all begins and ends. */
function straightThrough(depths: readonly number[]) {
  const centre = (depths.length - 1) / 2;
  const mean = depths.reduce((sum, depth) => sum + depth, 0) / depths.length;
  let [rise, weight] = [0, 0];
  depths.forEach((depth, at) => {
    rise += (at - centre) * (depth - mean);
    weight += (at - centre) ** 2;
  });
  const slope = rise / weight;
  return { start: mean - (slope * depths.length) / 2, end: mean + (slope * depths.length) / 2 };
}

/** Clockwise from the upper one of the two corners on the left. */
function fromTopLeft(corners: Corners): Corners {
  const [a, b, c, d] = corners.toSorted((one, other) => one.x - other.x) as unknown as Corners;
  const [topLeft, bottomLeft] = b.y > a.y ? [a, b] : [b, a];
  const [topRight, bottomRight] = d.y > c.y ? [c, d] : [d, c];
  return [topLeft, topRight, bottomRight, bottomLeft];
}
