import { alongLine, lineSize, type Corners, type Point } from "../corners.ts";
import type { FoundLine } from "./found-line.ts";
import type { Picture } from "./picture.ts";

/** One line by itself, upright, straight and `lineHeight` pixels high, in RGB. A bent one is followed along its spine. */
export function cutLine(
  { pixels, width, height }: Picture,
  corners: Corners,
  lineHeight: number,
  spine?: readonly Point[],
): Picture {
  const channels = pixels.length / (width * height);
  const size = lineSize(corners);
  const lineWidth = Math.max(1, Math.round((size.length * lineHeight) / Math.max(size.height, 1)));
  // Of large letters several points make a pixel: thin strokes would get lost between them.
  const samples = Math.min(4, Math.max(1, Math.round(size.height / lineHeight)));
  const weight = 1 / samples ** 2;
  const steps = Array.from({ length: samples }, (_, step) => (step + 0.5) / samples);
  const [start, end, belowEnd, belowStart] = corners;
  const line = new Uint8Array(lineWidth * lineHeight * 3);
  const colour = new Float64Array(3);
  const bends = spine && bendsOf(corners, spine);
  for (let row = 0, at = 0; row < lineHeight; row++) {
    for (let column = 0; column < lineWidth; column++, at += 3) {
      colour.fill(0.5); // rounds
      for (const down of steps) {
        const v = (row + down) / lineHeight;
        const [left, right] = [
          { x: start.x + v * (belowStart.x - start.x), y: start.y + v * (belowStart.y - start.y) },
          { x: end.x + v * (belowEnd.x - end.x), y: end.y + v * (belowEnd.y - end.y) },
        ];
        for (const across of steps) {
          const u = (column + across) / lineWidth;
          const bend = bends ? valueAt(bends, u) : straight;
          addColour(left.x + u * (right.x - left.x) + bend.x - 0.5, left.y + u * (right.y - left.y) + bend.y - 0.5);
        }
      }
      line[at] = colour[0]!;
      line[at + 1] = colour[1]!;
      line[at + 2] = colour[2]!;
    }
  }
  return { pixels: line, width: lineWidth, height: lineHeight };

  /** Of the four pixels around a point, each by its nearness. */
  function addColour(x: number, y: number) {
    const left = Math.min(Math.max(Math.floor(x), 0), width - 1);
    const top = Math.min(Math.max(Math.floor(y), 0), height - 1);
    const right = Math.min(Math.max(x - left, 0), 1);
    const below = Math.min(Math.max(y - top, 0), 1);
    const pixel = (top * width + left) * channels;
    const next = pixel + (left + 1 < width ? channels : 0);
    const down = top + 1 < height ? width * channels : 0;
    for (let channel = 0; channel < 3; channel++) {
      const above = pixels[pixel + channel]! * (1 - right) + pixels[next + channel]! * right;
      const under = pixels[pixel + down + channel]! * (1 - right) + pixels[next + down + channel]! * right;
      colour[channel]! += weight * (above * (1 - below) + under * below);
    }
  }
}

const straight = { x: 0, y: 0 };

/** What lies between two places of a line, told in parts of its length. They may lie beyond its ends. */
export function pieceOf({ corners, spine }: FoundLine, from: number, to: number): FoundLine {
  const [start, end, belowEnd, belowStart] = corners;
  const between = (a: Point, b: Point, u: number) => ({ x: a.x + u * (b.x - a.x), y: a.y + u * (b.y - a.y) });
  const bends = spine && bendsOf(corners, spine);
  const count = Math.max(4, Math.round((spine?.length ?? 0) * (to - from)));
  return {
    corners: [
      between(start, end, from),
      between(start, end, to),
      between(belowStart, belowEnd, to),
      between(belowStart, belowEnd, from),
    ],
    spine:
      bends &&
      Array.from({ length: count }, (_, at) => {
        const u = from + ((at + 0.5) / count) * (to - from);
        const bend = valueAt(bends, u);
        const middle = between(between(start, end, u), between(belowStart, belowEnd, u), 0.5);
        return { x: middle.x + bend.x, y: middle.y + bend.y };
      }),
  };
}

/** How far the middle of the line lies from the middle of its corners. */
function bendsOf(corners: Corners, spine: readonly Point[]): Point[] {
  const [start, end, belowEnd, belowStart] = corners;
  const along = alongLine(corners);
  const [first, last] = [spine[0]!, spine.at(-1)!];
  const isForwards = (last.x - first.x) * along.x + (last.y - first.y) * along.y > 0;
  return (isForwards ? spine : spine.toReversed()).map(({ x, y }, at) => {
    const u = (at + 0.5) / spine.length;
    return {
      x: x - ((start.x + belowStart.x) * (1 - u) + (end.x + belowEnd.x) * u) / 2,
      y: y - ((start.y + belowStart.y) * (1 - u) + (end.y + belowEnd.y) * u) / 2,
    };
  });
}

function valueAt(bends: readonly Point[], u: number): Point {
  const place = Math.min(Math.max(u * bends.length - 0.5, 0), bends.length - 1);
  const at = Math.min(Math.floor(place), bends.length - 2);
  const [from, to] = [bends[at]!, bends[at + 1]!];
  return { x: from.x + (to.x - from.x) * (place - at), y: from.y + (to.y - from.y) * (place - at) };
}
