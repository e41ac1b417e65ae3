import { cellSize, pictureSide, type Area, type Point } from "./model-cells.ts";
import { ridge } from "./whole-sheet.ts";

type Colour = readonly [red: number, green: number, blue: number];
type Line = { readonly at: Point; readonly along: Point };

const none: Colour = [NaN, NaN, NaN];

/** How far, in pixels, a side may move to the edge that the picture shows. */
const reach = 10;

/**
 * Lays each side along the strongest edge nearby, which the full picture shows more exactly than the cells.
 * `support` is the share of the sides that has such an edge.
 */
export function drawToEdges(corners: readonly Point[], edge: Float32Array, rgb: Uint8Array, seen: Area) {
  /** Averaged over a few pixels on both sides. */
  const colourAt = (x: number, y: number, alongX: number, alongY: number): Colour => {
    const colour: [number, number, number] = [0, 0, 0];
    for (const way of [-8, -4, 0, 4, 8]) {
      const [nextX, nextY] = [x + alongX * way, y + alongY * way];
      // The picture's own edge, against the black beside it, is no sheet's.
      if (nextX < seen.left + 2 || nextY < seen.top + 2 || nextX > seen.right - 3 || nextY > seen.bottom - 3)
        return none;
      const i = (Math.round(nextY) * pictureSide + Math.round(nextX)) * 3;
      for (let channel = 0; channel < 3; channel++) colour[channel]! += rgb[i + channel]!;
    }
    return colour;
  };
  let looked = 0;
  let held = 0;
  /** Straight edges nearly from corner to corner: where they meet is a corner, whatever the cells say. */
  const sure = new Set<Line>();
  const sides = corners.map((a, i) => {
    const b = corners[(i + 1) % 4]!;
    const length = Math.hypot(b[0] - a[0], b[1] - a[1]);
    const [alongX, alongY] = [(b[0] - a[0]) / length, (b[1] - a[1]) / length];
    const straight = through(a, b);
    const clear: Point[] = [];
    const faint: Point[] = [];
    const [middleX, middleY] = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
    const room = Math.min(middleX - seen.left, middleY - seen.top, seen.right - middleX, seen.bottom - middleY);
    if (room < cellSize) return [straight, straight] as const; // here the picture ends, not the sheet
    const [from, to] = [a, b].map(([x, y]): Point => [x / cellSize, y / cellSize]);
    for (let share = 0.04; share < 0.97; share += 0.02) {
      const bow = ridge(edge, from!, to!, share, 3).off;
      const base = Math.abs(bow) > 0.6 ? bow * cellSize : 0;
      const [x, y] = [a[0] + alongX * length * share - alongY * base, a[1] + alongY * length * share + alongX * base];
      const across = Array.from({ length: 2 * reach + 5 }, (_, k) => {
        const off = k - reach - 2;
        return colourAt(x - alongY * off, y + alongX * off, alongX, alongY);
      });
      if (across[reach + 2] !== none) looked++;
      const changes = across.map((_, k) => {
        const change = changeBetween(across[k - 2], across[k - 1], across[k + 1], across[k + 2]);
        return (change || 0) * (1 - (0.4 * Math.abs(k - reach - 2)) / reach);
      });
      const best = Math.max(...changes);
      const total = changes.reduce((sum, change) => sum + change);
      if (best <= 100 || best <= (2.5 * total) / across.length) continue;
      // The outermost edge: what lies further in may be printed.
      const outermost = (share: number): Point => {
        const isEdge = (change: number, k: number) => change > share * best && change >= (changes[k + 1] ?? 0);
        const at = changes.findIndex(isEdge) - reach - 2;
        return [x - alongY * at, y + alongX * at];
      };
      clear.push(outermost(0.8));
      faint.push(outermost(0.4));
    }
    // Large print near a side may be clearer than the side itself, but doesn't go all along it.
    const [clearLine, faintLine] = [fitMost(clear, 12), fitMost(faint, 12)];
    const isFaint = (faintLine?.near ?? 0) > 1.2 * (clearLine?.near ?? 0);
    const [whole, found] = isFaint ? [faintLine, faint] : [clearLine, clear];
    if (!whole) return [straight, straight] as const;
    held += whole.near;
    if (whole.near > 0.7 * found.length) {
      if (whole.near > 30) sure.add(whole.line);
      return [whole.line, whole.line] as const;
    }
    // A bent side: near each corner it runs in its own way.
    const isFirst = (p: Point) => (p[0] - middleX) * alongX + (p[1] - middleY) * alongY < 0;
    const ends = [found.filter(isFirst), found.filter((p) => !isFirst(p))].map((end) => fitMost(end, 6));
    held += Math.max(0, (ends[0]?.near ?? 0) + (ends[1]?.near ?? 0) - whole.near);
    return [ends[0]?.line ?? whole.line, ends[1]?.line ?? whole.line] as const;
  });
  const drawn = corners.map((corner, i) => {
    const [before, after] = [sides[(i + 3) % 4]![1], sides[i]![0]];
    const met = meet(before, after);
    const farthest = sure.has(before) && sure.has(after) ? 5 * reach : 1.6 * reach;
    return met && Math.hypot(met[0] - corner[0], met[1] - corner[1]) < farthest ? met : corner;
  });
  return { corners: drawn, support: looked ? Math.min(1, held / looked) : 1 };
}

/** Colour by colour: a blue card on brown wood may be just as bright. */
function changeBetween(a: Colour = none, b: Colour = none, c: Colour = none, d: Colour = none) {
  const change = (channel: 0 | 1 | 2) => Math.abs(c[channel] + d[channel] - a[channel] - b[channel]);
  return change(0) + 2 * change(1) + change(2);
}

/** The line through most of the points, and how many lie on it. */
function fitMost(points: readonly Point[], least: number) {
  if (points.length < least) return undefined;
  let line = fit(points);
  const distance = (p: Point) => Math.abs((p[0] - line.at[0]) * line.along[1] - (p[1] - line.at[1]) * line.along[0]);
  for (let round = 0; round < 3; round++) {
    const most = points.map(distance).toSorted((c, d) => c - d)[Math.floor(points.length * 0.6)]!;
    line = fit(points.filter((p) => distance(p) <= Math.max(1.5, most)));
  }
  return { line, near: points.filter((p) => distance(p) < 2).length };
}

function meet(a: Line, b: Line): Point | undefined {
  const turn = a.along[0] * b.along[1] - a.along[1] * b.along[0];
  if (Math.abs(turn) < 1e-6) return undefined;
  const way = ((b.at[0] - a.at[0]) * b.along[1] - (b.at[1] - a.at[1]) * b.along[0]) / turn;
  return [a.at[0] + way * a.along[0], a.at[1] + way * a.along[1]];
}

const through = (a: Point, b: Point): Line => ({ at: a, along: [b[0] - a[0], b[1] - a[1]] });

function fit(points: readonly Point[]): Line {
  const mean = (of: (p: Point) => number) => points.reduce((sum, p) => sum + of(p), 0) / points.length;
  const [x, y] = [mean((p) => p[0]), mean((p) => p[1])];
  const xx = mean((p) => (p[0] - x) ** 2);
  const yy = mean((p) => (p[1] - y) ** 2);
  const angle = Math.atan2(2 * mean((p) => (p[0] - x) * (p[1] - y)), xx - yy) / 2;
  return { at: [x, y], along: [Math.cos(angle), Math.sin(angle)] };
}
