import {
  between,
  cellCount,
  cellSize,
  inPixels,
  smallestShare,
  type Area,
  type Cells,
  type Point,
} from "./model-cells.ts";
import { drawToEdges } from "./draw-to-edges.ts";
import { wholeSheet } from "./whole-sheet.ts";

/** A sheet of paper, a card or an open book in a picture. Lengths are pixels of the picture. */
export type FoundDocument = {
  readonly probability: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** Covers the box, row by row; 1 is document. */
  readonly mask: Uint8Array<ArrayBuffer>;
  readonly maskWidth: number;
  readonly maskHeight: number;
  /** Its four corners, in order around the sheet; may be missing where the picture's edge cuts it. */
  readonly corners?: readonly (readonly [x: number, y: number])[];
};

const leastProbability = 0.5;
/** A sheet that the picture's edge cuts is easily mistaken for a table or a wall. */
const leastForPart = 0.7;
/** More outline cells than this are not looked at where the corners are taken from the mask. */
const outlineCells = 396;

/** The one sheet that counts: the largest. */
export function outlineDocument(cells: Cells, rgb: Uint8Array, seen: Area): FoundDocument | undefined {
  const intoSeen = ([x, y]: Point): Point => [
    Math.min(seen.right, Math.max(seen.left, x)),
    Math.min(seen.bottom, Math.max(seen.top, y)),
  ];
  const whole = wholeSheet(cells);
  const drawn = whole && drawWhole(whole.corners.map(inPixels), cells.edge, rgb, seen);
  const clarity = whole && drawn ? whole.score * drawn.support : 0;
  if (drawn && clarity >= leastProbability) {
    const corners = drawn.corners.map(intoSeen);
    const depth = depthWithin(corners);
    return { ...drawMask(corners, (x, y, step) => depth(x, y) > -step / 2), probability: clarity, corners };
  }
  // The picture's edge cuts it: then it is what the model marked.
  const region = largestPart(cells);
  if (!region) return undefined;
  const outline = outlineOf(region, cells.inside).map(inPixels);
  const size = region.reduce((sum, cell) => sum + cell, 0);
  if (size * cellSize ** 2 < smallestShare * (seen.right - seen.left) * (seen.bottom - seen.top)) return undefined;
  const ends = outline.filter(
    ([x, y]) => Math.min(x - seen.left, y - seen.top, seen.right - x, seen.bottom - y) > 1.5 * cellSize,
  );
  if (ends.length === outline.length) return undefined;
  const marked = ends.reduce((sum, [x, y]) => sum + between(cells.edge, x / cellSize, y / cellSize), 0) / ends.length;
  const clear = region.reduce((sum, cell, i) => sum + cell * cells.inside[i]!, 0) / size;
  const turned = Math.max(...cells.corner.filter((_, i) => region[i]));
  const probability = clear * (ends.length ? Math.min(1, 1.3 * marked) * Math.min(1, 1.5 * turned) : 1);
  if (probability < leastForPart) return undefined;
  const isPart = (x: number, y: number) => between(cells.inside, x / cellSize, y / cellSize, region) > 0.5;
  return { ...drawMask(outline.map(intoSeen), isPart), probability };
}

/** The cells may misplace one corner, by print near it. Then the other three tell where it is, and the edges whether that is so. */
function drawWhole(corners: readonly Point[], edge: Float32Array, rgb: Uint8Array, seen: Area) {
  const drawn = drawToEdges(corners, edge, rgb, seen);
  if (drawn.support > 0.95) return drawn;
  const others = corners.map((_, misplaced) => {
    const [before, opposite, after] = [3, 2, 1].map((step) => corners[(misplaced + step) % 4]!) as [
      Point,
      Point,
      Point,
    ];
    const moved: Point = [before[0] + after[0] - opposite[0], before[1] + after[1] - opposite[1]];
    return drawToEdges(corners.with(misplaced, moved), edge, rgb, seen);
  });
  const best = others.reduce((one, other) => (other.support > one.support ? other : one));
  return best.support > drawn.support + 0.05 ? best : drawn;
}

function drawMask(outline: readonly Point[], isDocument: (x: number, y: number, step: number) => boolean) {
  const xs = outline.map(([x]) => x);
  const ys = outline.map(([, y]) => y);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  const [spanX, spanY] = [Math.max(...xs) - x, Math.max(...ys) - y];
  // A cell stands for its upper left point, as the corners are read from it.
  const step = Math.max(1, (2 * (spanX + spanY)) / outlineCells);
  const maskWidth = Math.floor(spanX / step + 0.5) + 1;
  const maskHeight = Math.floor(spanY / step + 0.5) + 1;
  const mask = Uint8Array.from({ length: maskWidth * maskHeight }, (_, i) =>
    isDocument(x + (i % maskWidth) * step, y + Math.floor(i / maskWidth) * step, step) ? 1 : 0,
  );
  return { x, y, width: maskWidth * step, height: maskHeight * step, mask, maskWidth, maskHeight };
}

const neighbours = [-1, 1, -cellCount, cellCount] as const;
const isNeighbour = (i: number, next: number) =>
  next >= 0 &&
  next < cellCount ** 2 &&
  (Math.abs(next - i) > 1 || Math.floor(next / cellCount) === Math.floor(i / cellCount));

/** Sheets that touch or overlap are told apart by their edges. */
function largestPart({ inside, edge }: Cells) {
  const owner = new Uint16Array(cellCount ** 2);
  let sheets = 0;
  let best = 0;
  let most = 0;
  for (let start = 0; start < owner.length; start++) {
    if (owner[start] || inside[start]! < 0.5 || edge[start]! > 0.5) continue;
    owner[start] = ++sheets;
    let sum = 0;
    for (const open = [start]; open.length > 0;) {
      const i = open.pop()!;
      sum += inside[i]!;
      for (const by of neighbours) {
        const next = i + by;
        if (!isNeighbour(i, next) || owner[next] || inside[next]! < 0.5 || edge[next]! > 0.5) continue;
        owner[next] = sheets;
        open.push(next);
      }
    }
    if (sum > most) [best, most] = [sheets, sum];
  }
  if (!best) return undefined;
  for (let grown = 0; grown < 2; grown++) {
    const before = owner.slice();
    for (let i = 0; i < owner.length; i++) {
      if (before[i] || inside[i]! < 0.5 || edge[i]! < 0.5) continue;
      for (const by of neighbours) if (isNeighbour(i, i + by) && before[i + by]) owner[i] = before[i + by]!;
    }
  }
  return Uint8Array.from(owner, (sheet) => (sheet === best ? 1 : 0));
}

/** Where the sheet ends, to a fraction of a cell. */
function outlineOf(region: Uint8Array, inside: Float32Array) {
  const points: Point[] = [];
  for (let i = 0; i < region.length; i++) {
    if (!region[i]) continue;
    const [x, y] = [(i % cellCount) + 0.5, Math.floor(i / cellCount) + 0.5];
    for (const by of neighbours) {
      const next = i + by;
      const isInPicture = isNeighbour(i, next);
      if (isInPicture && region[next]) continue;
      const beyond = isInPicture ? inside[next]! : 0;
      const way = beyond < 0.5 ? (inside[i]! - 0.5) / (inside[i]! - beyond) : 0.5;
      const [dx, dy] = Math.abs(by) === 1 ? [by, 0] : [0, Math.sign(by)];
      points.push([x + dx * way, y + dy * way]);
    }
  }
  return points;
}

/** Tells how far inside the corners a point lies; below 0 it is outside. */
function depthWithin(corners: readonly Point[]) {
  const sides = corners.map((a, i) => {
    const b = corners[(i + 1) % 4]!;
    const length = Math.hypot(b[0] - a[0], b[1] - a[1]);
    return { a, x: (a[1] - b[1]) / length, y: (b[0] - a[0]) / length };
  });
  return (x: number, y: number) => {
    let least = Infinity;
    for (const side of sides) least = Math.min(least, (x - side.a[0]) * side.x + (y - side.a[1]) * side.y);
    return least;
  };
}
