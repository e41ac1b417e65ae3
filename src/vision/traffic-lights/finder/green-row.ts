import { largestSide, type Box } from "./boxes.ts";
import { findCandidates } from "./engine/lamp-candidates.ts";
import { cutPicture, type Picture } from "./picture.ts";
import { green } from "./traffic-light.ts";

/** How far beside a lamp is looked, in its largest sides. */
const reach = 2.2;
/** The larger of two lit things in a row is at most so many times as high, and their middles differ by so much of that height. */
const heights = 2.2;
const unevenness = 0.35;

/**
 * Whether another green thing shines right beside it, at its own height: an exit's running man has an arrow or a word there, a lane's
 * arrow the next lane's. What a walkers' signal has besides its man, seconds or a dark lamp, stands above or below him.
 */
export function isInGreenRow(picture: Picture, lamp: Box) {
  const side = largestSide(lamp);
  const left = Math.max(Math.floor(lamp.x - side * reach), 0);
  const top = Math.max(Math.floor(lamp.y - side * 0.5), 0);
  const surroundings = {
    x: left,
    y: top,
    width: Math.min(Math.ceil(lamp.x + lamp.width + side * reach), picture.width) - left,
    height: Math.min(Math.ceil(lamp.y + lamp.height + side * 0.5), picture.height) - top,
  };
  const middle = lamp.y + lamp.height / 2 - top;
  return findCandidates(cutPicture(picture, surroundings)).some((other) => {
    const [small, large] = [other.height, lamp.height].sort((a, b) => a - b) as [number, number];
    const isBeside = other.x + left >= lamp.x + lamp.width || other.x + other.width + left <= lamp.x;
    const isLevel = Math.abs(other.y + other.height / 2 - middle) < large * unevenness;
    return other.label === green && isBeside && isLevel && large <= small * heights;
  });
}
