import { clamp } from "../../../../platform/numbers/clamp.ts";
import { largestSide, type Box } from "../boxes.ts";
import type { Picture } from "../picture.ts";

/** From the middle, in halves of the box. */
type Place = readonly [right: number, down: number];
/** On the bars of a cross, and in its four corners, which a disc fills. */
const bars: readonly Place[] = [
  [-0.7, 0],
  [0.7, 0],
  [0, -0.7],
  [0, 0.7],
];
const corners: readonly Place[] = [
  [-0.6, -0.6],
  [0.6, -0.6],
  [-0.6, 0.6],
  [0.6, 0.6],
];
/** On a ring, at the outer edge of its line. */
const round = Array.from({ length: 8 }, (_, part): Place => {
  const turn = (part * Math.PI) / 4;
  return [Math.cos(turn) * 0.8, Math.sin(turn) * 0.8];
});

/** Whether something green is a pharmacy's cross or a device's ring. Before a dark board both look much like a lamp in its housing. */
export function isGreenSign(picture: Picture, box: Box) {
  const { rgba, width, height } = picture;
  if (isSmallRing(picture, box)) return true;
  if (
    Math.min(box.width, box.height) < 10 ||
    Math.max(box.width, box.height) > Math.min(box.width, box.height) * 1.35
  ) {
    return false;
  }
  /** How green and how bright it is there, as the means of a few pixels. */
  const look = ([right, down]: Place) => {
    const reach = Math.max(Math.floor(box.width / 24), 0);
    const middleX = Math.round(box.x + (box.width * (1 + right)) / 2 - 0.5);
    const middleY = Math.round(box.y + (box.height * (1 + down)) / 2 - 0.5);
    let green = 0;
    let light = 0;
    for (let y = middleY - reach; y <= middleY + reach; y++) {
      for (let x = middleX - reach; x <= middleX + reach; x++) {
        const at = (Math.min(Math.max(y, 0), height - 1) * width + Math.min(Math.max(x, 0), width - 1)) * 4;
        green += rgba[at + 1]! - rgba[at]!;
        light += rgba[at + 1]!;
      }
    }
    const count = (2 * reach + 1) ** 2;
    return { green: green / count, light: light / count };
  };
  const greenAt = (place: Place) => look(place).green;
  const middle = look([0, 0]);
  const leastBar = Math.min(...bars.map(greenAt));
  const greenestCorner = Math.max(...corners.map(greenAt));
  const isCross = middle.green > 40 && leastBar > middle.green * 0.55 && greenestCorner < leastBar * 0.55;
  if (isCross) return true;
  // A lamp that is too bright for the camera is white in its middle, never dark.
  const line = round.map(look);
  return (
    Math.min(...line.map(({ green }) => green)) > 40 && middle.light < Math.min(...line.map(({ light }) => light)) * 0.7
  );
}

/** In pixels: a larger ring's box fits it. */
const smallRing = 20;
/** So many of eight places on a ring are clearly brighter than its middle, though a hand's movement smears the others. */
const leastPartsOfRing = 6;

/** Of a far ring only the brightest parts are boxed, so that it may reach beyond its box. */
function isSmallRing({ rgba, width, height }: Picture, box: Box) {
  const side = largestSide(box);
  if (side < 8 || side > smallRing) return false;
  const look = (right: number, down: number) => {
    const x = clamp(Math.round(box.x + (box.width - 1) / 2 + right), 0, width - 1);
    const y = clamp(Math.round(box.y + (box.height - 1) / 2 + down), 0, height - 1);
    const at = (y * width + x) * 4;
    return { green: rgba[at + 1]! - rgba[at]!, light: rgba[at + 1]! };
  };
  const middle = (look(0, 0).light + look(1, 0).light + look(0, 1).light + look(1, 1).light) / 4;
  for (let radius = 3; radius <= side * 0.7; radius++) {
    const line = round.map(([right, down]) => look((right / 0.8) * radius, (down / 0.8) * radius));
    // A pole before a lamp darkens its middle too, but also two places around it.
    const isWhole = line.every(({ green }) => green > 20);
    if (isWhole && line.filter(({ light }) => middle < light * 0.75).length >= leastPartsOfRing) return true;
  }
  return false;
}
