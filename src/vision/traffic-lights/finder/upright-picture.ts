import type { Box } from "./boxes.ts";
import type { Picture } from "./picture.ts";

type Size = Pick<Picture, "width" | "height">;

/** In degrees. The finder knows heads that stand so far aslant. */
const leastSlant = 5;
/** Grey and, unlike all that a camera shows, transparent. */
const beyond = 0x00808080;
const radians = Math.PI / 180;

/** Whether the camera has seen nothing there. */
export function isBeyond({ rgba, width, height }: Picture, x: number, y: number) {
  if (x < 0 || x >= width || y < 0 || y >= height) return true;
  const at = (Math.floor(y) * width + Math.floor(x)) * 4;
  return rgba[at + 3] === 0 && rgba[at] === 128 && rgba[at + 1] === 128 && rgba[at + 2] === 128;
}

/** Where something lies after a turn around the picture's middle, clockwise, and in a picture of another size. It keeps its own size. */
export function turnBox<T extends Box>(box: T, degrees: number, from: Size, to = from): T {
  const [sin, cos] = [Math.sin(degrees * radians), Math.cos(degrees * radians)];
  const x = box.x + (box.width - from.width) / 2;
  const y = box.y + (box.height - from.height) / 2;
  return {
    ...box,
    x: x * cos - y * sin + (to.width - box.width) / 2,
    y: x * sin + y * cos + (to.height - box.height) / 2,
  };
}

/** Which of so many steps from `start` on lie from 0 to below `length`. */
function stepsInside(start: number, step: number, length: number, count: number) {
  if (step === 0) return { first: 0, end: start >= 0 && start < length ? count : 0 };
  const [one, other] = [-start / step, (length - start) / step];
  const [first, end] = step > 0 ? [Math.ceil(one), Math.ceil(other)] : [Math.floor(other) + 1, Math.floor(one) + 1];
  return { first: Math.min(Math.max(first, 0), count), end: Math.min(Math.max(end, 0), count) };
}

/**
 * What a phone sees that is held aslant, turned upright: the finder's networks and rules know no other heads. `slant` says how far
 * things stand aslant in the picture, clockwise. All of the picture stays in view; what lies beyond it is grey and transparent.
 */
export function turnUpright(picture: Picture, slant: number): { readonly picture: Picture; readonly turned: number } {
  if (Math.abs(slant) < leastSlant) return { picture, turned: 0 };
  const { width, height } = picture;
  const rgba = picture.rgba.byteOffset % 4 === 0 ? picture.rgba : picture.rgba.slice();
  const from = new Uint32Array(rgba.buffer, rgba.byteOffset, width * height);
  const [sin, cos] = [Math.sin(slant * radians), Math.cos(slant * radians)];
  const outWidth = Math.ceil(width * Math.abs(cos) + height * Math.abs(sin));
  const outHeight = Math.ceil(width * Math.abs(sin) + height * Math.abs(cos));
  const to = new Uint32Array(outWidth * outHeight);
  // In parts of 65,536: whole numbers are faster.
  const [right, down] = [Math.round(cos * 65_536), Math.round(sin * 65_536)];
  for (let row = 0; row < outHeight; row++) {
    const dx = (1 - outWidth) / 2;
    const dy = row + (1 - outHeight) / 2;
    const startX = Math.round((dx * cos - dy * sin + width / 2) * 65_536);
    const startY = Math.round((dx * sin + dy * cos + height / 2) * 65_536);
    const across = stepsInside(startX, right, width * 65_536, outWidth);
    const along = stepsInside(startY, down, height * 65_536, outWidth);
    const first = Math.max(across.first, along.first);
    const end = Math.max(Math.min(across.end, along.end), first);
    const start = row * outWidth;
    to.fill(beyond, start, start + first);
    let x = startX + first * right;
    let y = startY + first * down;
    for (let at = start + first; at < start + end; at++, x += right, y += down) {
      to[at] = from[(y >> 16) * width + (x >> 16)]!;
    }
    to.fill(beyond, start + end, start + outWidth);
  }
  return { picture: { rgba: new Uint8Array(to.buffer), width: outWidth, height: outHeight }, turned: slant };
}
