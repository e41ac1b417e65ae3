import { largestSide, type Box } from "./boxes.ts";
import { findCandidates } from "./engine/lamp-candidates.ts";
import { greenness, litDominance } from "./lamp-colour.ts";
import { cutPicture, type Picture } from "./picture.ts";
import { green } from "./traffic-light.ts";
import { isBeyond } from "./upright-picture.ts";

/**
 * Whether something else shines green right beside it, at its own height: an exit's running man has an arrow or a word there, a
 * lane's arrow the next lane's. What a walkers' signal has besides its man, seconds or a dark lamp, stands above or below him.
 */
export const isInGreenRow = (picture: Picture, lamp: Box) =>
  // Far ones run together.
  lamp.width > lamp.height * widest ||
  isAtEdge(picture, lamp) ||
  isBesideItsTint(picture, lamp) ||
  isBesideLamp(picture, lamp);

/** What stands beside it may lie outside the picture: an exit's man without his arrow looks like a walkers' lamp. */
function isAtEdge(picture: Picture, lamp: Box) {
  const beside = largestSide(lamp) * 0.6;
  const middle = lamp.y + lamp.height / 2;
  return isBeyond(picture, lamp.x - beside, middle) || isBeyond(picture, lamp.x + lamp.width + beside, middle);
}

/** No walkers' lamp is so many times as wide as it is high. */
const widest = 1.4;

/** How far beside it another lamp is looked for, in its largest sides. */
const reach = 2.2;
/** The larger of two in a row is at most so many times as high, and their middles differ by so much of that height. */
const heights = 2.2;
const unevenness = 0.35;

/** The next case may shine in another green. */
function isBesideLamp(picture: Picture, lamp: Box) {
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

/** A word has so many pixels in its man's tint at least, against his own, and so far beside him, in his largest sides. */
const leastShare = 0.35;
const wordReach = 1.2;
/** Leaves have another tint than the lamp before them, and are less green. */
const tintRange = 0.16;
const leastLead = 0.5;

/** Thin or faint writing in the same case is no lamp of its own, but has the same tint. */
function isBesideItsTint({ rgba, width, height }: Picture, lamp: Box) {
  const [left, right] = [Math.round(lamp.x), Math.round(lamp.x + lamp.width)];
  const top = Math.max(Math.round(lamp.y), 0);
  const bottom = Math.min(Math.round(lamp.y + lamp.height), height);
  const tints = function* (from: number, to: number) {
    for (let y = top; y < bottom; y++) {
      for (let x = Math.max(from, 0); x < Math.min(to, width); x++) {
        const at = (y * width + x) * 4;
        const [r, g, b] = [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!];
        const lead = greenness(r, g, b);
        if (lead >= litDominance) yield { lead, redPart: r / g, bluePart: b / g };
      }
    }
  };
  let greenest = { lead: 0, redPart: 0, bluePart: 0 };
  for (const tint of tints(left, right)) if (tint.lead > greenest.lead) greenest = tint;
  const count = (from: number, to: number) => {
    let found = 0;
    for (const { lead, redPart, bluePart } of tints(from, to)) {
      const away = Math.max(Math.abs(redPart - greenest.redPart), Math.abs(bluePart - greenest.bluePart));
      if (lead >= greenest.lead * leastLead && away < tintRange) found++;
    }
    return found;
  };
  // Its own light reaches a little beyond it.
  const halo = Math.max(Math.round(largestSide(lamp) * 0.12), 2);
  const far = Math.round(largestSide(lamp) * wordReach);
  const enough = Math.max(count(left, right) * leastShare, 1);
  return count(left - far, left - halo) > enough || count(right + halo, right + far) > enough;
}
