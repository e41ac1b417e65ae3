import { largestSide, type Box } from "./boxes.ts";
import type { Picture } from "./picture.ts";

/** What a green lamp shows. A car's disc looks like a shop's, and alone in the dark nobody can tell them apart. */
export type LitShape = "man" | "disc in the dark" | "other";

/** A walking man is so many times as high as he is wide at least, and no more than so much of his box shines. */
const slim = 1.1;
const filledByMan = 0.5;
/** In pixels: in a smaller one his legs run together. */
const hasLegs = 24;
/** A disc fills 0.79 of its box; a hand's movement smears it. */
const filledByDisc = 0.6;
const longestDisc = 1.3;
/** In a row. */
const samples = 40;
/** From 0 to 255: by day most of what surrounds a lamp is brighter, and at dusk little. */
const dark = 90;

export function litShape(picture: Picture, lamp: Box): LitShape {
  const greens = greensIn(picture, lamp);
  const middle = (partOf(greens, 0.95) + partOf(greensIn(picture, grown(lamp, 0.25)), 0.05)) / 2;
  const isSlim = lamp.height >= lamp.width * slim && filledBy(greens, middle) <= filledByMan;
  if (isSlim && (lamp.height < hasLegs || partOf(greensIn(picture, betweenFeet(lamp)), 0.5) <= middle)) return "man";
  const isDisc =
    largestSide(lamp) <= longestDisc * Math.min(lamp.width, lamp.height) &&
    // A small lamp's box is often too wide.
    [0, -0.17].some((margin) => filledBy(greensIn(picture, grown(lamp, margin)), middle) >= filledByDisc);
  return isDisc && partOf(greensIn(picture, grown(lamp, 1.5)), 0.5) < dark ? "disc in the dark" : "other";
}

const filledBy = (greens: readonly number[], middle: number) =>
  greens.filter((green) => green > middle).length / greens.length;

/** A drop, a bottle or a fir shines there. */
const betweenFeet = ({ x, y, width, height }: Box): Box => ({
  x: x + width * 0.4,
  y: y + height * 0.86,
  width: width * 0.2,
  height: height * 0.1,
});

/** By so many of its largest sides, on each side. */
function grown(box: Box, by: number): Box {
  const margin = largestSide(box) * by;
  return { x: box.x - margin, y: box.y - margin, width: box.width + 2 * margin, height: box.height + 2 * margin };
}

const partOf = (sorted: readonly number[], part: number) => sorted[Math.floor(sorted.length * part)] ?? 0;

/** How green its pixels are, the darkest first. Of a large box some hundreds tell. */
function greensIn({ rgba, width, height }: Picture, box: Box) {
  const greens: number[] = [];
  const step = Math.max(Math.floor(largestSide(box) / samples), 1);
  for (let y = Math.max(Math.round(box.y), 0); y < Math.min(Math.round(box.y + box.height), height); y += step) {
    for (let x = Math.max(Math.round(box.x), 0); x < Math.min(Math.round(box.x + box.width), width); x += step) {
      greens.push(rgba[(y * width + x) * 4 + 1]!);
    }
  }
  return greens.toSorted((a, b) => a - b);
}
