export type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

export const areaOf = ({ width, height }: Box) => width * height;
/** A box is that many pixels too small or too large, which says all of a far lamp's size. */
const boxError = 3;
/** Of two lamps the nearer one has the larger of these. */
export const apparentSize = ({ width, height }: Box) => (width + boxError) * (height + boxError);
export const largestSide = ({ width, height }: Box) => Math.max(width, height);

export function shift<T extends Box>(box: T, { x, y }: { readonly x: number; readonly y: number }): T {
  return { ...box, x: box.x + x, y: box.y + y };
}

function intersection(a: Box, b: Box) {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return width > 0 && height > 0 ? width * height : 0;
}

/** How much two boxes share of all that they cover, from 0 to 1. */
export function overlap(a: Box, b: Box) {
  const shared = intersection(a, b);
  return shared === 0 ? 0 : shared / (areaOf(a) + areaOf(b) - shared);
}

/** How much of the smaller box lies in the other one, from 0 to 1. */
export function overlapOfSmaller(a: Box, b: Box) {
  const shared = intersection(a, b);
  return shared === 0 ? 0 : shared / Math.min(areaOf(a), areaOf(b));
}

/** Whether they show one lamp, told by their places alone. */
export const areOnOneSpot = (a: Box, b: Box) => overlap(a, b) >= 0.3 || overlapOfSmaller(a, b) >= 0.5;

/** Of those that are the same only the first. */
export function firstOfEach<T>(things: readonly T[], areSame: (kept: T, other: T) => boolean) {
  const kept: T[] = [];
  for (const thing of things) if (!kept.some((other) => areSame(other, thing))) kept.push(thing);
  return kept;
}

export function distanceOfCentres(a: Box, b: Box) {
  return Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2);
}

/** One lamp keeps about its size from picture to picture. */
export function haveComparableAreas(a: Box, b: Box) {
  const [small, large] = [Math.min(areaOf(a), areaOf(b)), Math.max(areaOf(a), areaOf(b))];
  return small > 0 && large <= 6 * small;
}
