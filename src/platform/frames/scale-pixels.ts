import type { FrameBox } from "./frame-request.ts";
import { portraitPart } from "./portrait-crop.ts";
import type { Snapshot } from "./snapshot.ts";

/** More would cost more than they show. */
const mostTaps = 4;

type Target = {
  readonly pixels: Uint8Array;
  readonly width: number;
  readonly channels: 3 | 4;
};

/** Draws the region of the upright frame into a box of the target. */
export function scalePixels(
  snapshot: Snapshot,
  region: FrameBox,
  drawn: FrameBox,
  { pixels, width, channels }: Target,
) {
  const { bytes } = snapshot;
  const { start, right, down } = stepsThrough(snapshot);
  const columns = tapsAlong(region.x, region.width, drawn.width, right);
  const rows = tapsAlong(region.y, region.height, drawn.height, down);
  for (let y = 0; y < drawn.height; y++) {
    let to = ((drawn.y + y) * width + drawn.x) * channels;
    if (rows.count === 1 && columns.count === 1) {
      // Nothing to mix at full size.
      const from = start + rows.offsets[y]!;
      for (let x = 0; x < drawn.width; x++, to += channels) {
        const at = from + columns.offsets[x]!;
        pixels[to] = bytes[at]!;
        pixels[to + 1] = bytes[at + 1]!;
        pixels[to + 2] = bytes[at + 2]!;
      }
      continue;
    }
    for (let x = 0; x < drawn.width; x++, to += channels) {
      let red = 0;
      let green = 0;
      let blue = 0;
      for (let row = y * rows.count, lastRow = row + rows.count; row < lastRow; row++) {
        const from = start + rows.offsets[row]!;
        const rowWeight = rows.weights[row]!;
        for (let column = x * columns.count, last = column + columns.count; column < last; column++) {
          const at = from + columns.offsets[column]!;
          const weight = rowWeight * columns.weights[column]!;
          red += bytes[at]! * weight;
          green += bytes[at + 1]! * weight;
          blue += bytes[at + 2]! * weight;
        }
      }
      pixels[to] = red + 0.5;
      pixels[to + 1] = green + 0.5;
      pixels[to + 2] = blue + 0.5;
    }
  }
}

/** How to walk over the bytes as if the frame stood upright. */
function stepsThrough(snapshot: Snapshot) {
  const { x, y, width, height } = portraitPart(snapshot);
  const pixel = 4;
  const row = snapshot.width * pixel;
  const first = y * row + x * pixel;
  const lastPixel = (width - 1) * pixel;
  const lastRow = (height - 1) * row;
  const steps = {
    0: { start: first, right: pixel, down: row },
    90: { start: first + lastRow, right: -row, down: pixel },
    180: { start: first + lastRow + lastPixel, right: -pixel, down: -row },
    270: { start: first + lastPixel, right: row, down: -pixel },
  };
  return steps[snapshot.rotation as keyof typeof steps];
}

/** From which pixels of one line each new pixel is mixed: their mean where it shrinks, the two beside it where it grows. */
function tapsAlong(from: number, length: number, newLength: number, step: number) {
  const scale = length / newLength;
  const count = scale === 1 ? 1 : scale < 1 ? 2 : Math.min(Math.ceil(scale), mostTaps);
  const offsets = new Int32Array(newLength * count);
  const weights = new Float32Array(newLength * count).fill(1 / count);
  const [first, last] = [Math.floor(from), Math.ceil(from + length) - 1];
  const offsetOf = (pixel: number) => Math.min(Math.max(Math.floor(pixel), first), last) * step;
  for (let place = 0; place < newLength; place++) {
    const at = place * count;
    if (count === 2 && scale < 1) {
      const middle = from + (place + 0.5) * scale - 0.5;
      const part = middle - Math.floor(middle);
      offsets.set([offsetOf(middle), offsetOf(middle + 1)], at);
      weights.set([1 - part, part], at);
    } else {
      for (let tap = 0; tap < count; tap++) offsets[at + tap] = offsetOf(from + (place + (tap + 0.5) / count) * scale);
    }
  }
  return { count, offsets, weights };
}
