import { ColourTally } from "./finder/lamp-colour.ts";

type Plane = { readonly bytes: Uint8Array; readonly bytesPerRow: number; readonly bytesPerPixel?: number };
/** A frame as the camera delivers it, not turned. */
export type RawFrame = {
  readonly format: { readonly group: string };
  readonly width: number;
  readonly height: number;
  readonly planes: readonly Plane[];
};
type Colour = readonly [red: number, green: number, blue: number];
/** Nothing where the frame has no bytes. */
export type ColourSampler = (x: number, y: number) => Colour | undefined;

const cells = 24;

/** How much lit red or green a picture shows in the middles of 24 × 24 cells, from 0 to 1. */
export function colorContentScore(width: number, height: number, colourAt: ColourSampler) {
  const tally = new ColourTally();
  for (let row = 0; row < cells; row++) {
    const y = Math.floor(((row + 0.5) * height) / cells);
    for (let column = 0; column < cells; column++) {
      const colour = colourAt(Math.floor(((column + 0.5) * width) / cells), y);
      if (colour) tally.add(...colour);
    }
  }
  return Math.min(tally.score, 1);
}

/** A frame that can't be read scores 1, so that nobody leaves it out. */
export function frameColorScore(frame: RawFrame) {
  const sampler = samplers[frame.format.group]?.(frame);
  return sampler ? colorContentScore(frame.width, frame.height, sampler) : 1;
}

const samplers: Readonly<Record<string, (frame: RawFrame) => ColourSampler | undefined>> = {
  bgra8888: ({ planes: [plane] }) =>
    plane &&
    ((x, y) => {
      const at = y * plane.bytesPerRow + x * 4;
      const [blue, green, red] = plane.bytes.subarray(at, at + 3);
      return red === undefined ? undefined : [red, green!, blue!];
    }),
  nv21: ({ planes: [plane], height }) =>
    plane &&
    ((x, y) => {
      const { bytes, bytesPerRow } = plane;
      const at = bytesPerRow * (height + (y >> 1)) + (x & ~1);
      return fromYuv(bytes[y * bytesPerRow + x], bytes[at + 1], bytes[at]);
    }),
  yuv420: ({ planes: [light, first, second] }) =>
    light &&
    first &&
    second &&
    ((x, y) => {
      const at = (y >> 1) * first.bytesPerRow + (x >> 1) * (first.bytesPerPixel ?? 1);
      return fromYuv(light.bytes[y * light.bytesPerRow + x], first.bytes[at], second.bytes[at]);
    }),
};

/** Full range. */
function fromYuv(light: number | undefined, u: number | undefined, v: number | undefined): Colour | undefined {
  if (light === undefined || u === undefined || v === undefined) return undefined;
  const byte = (value: number) => Math.min(Math.max(Math.round(value), 0), 255);
  return [
    byte(light + 1.402 * (v - 128)),
    byte(light - 0.344136 * (u - 128) - 0.714136 * (v - 128)),
    byte(light + 1.772 * (u - 128)),
  ];
}
