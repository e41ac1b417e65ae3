import { multiply, redraw, squareTo, type Matrix, type Point, type RgbaPicture } from "./perspective.ts";

/** The four corners of a page, clockwise from its top left one, as parts of the photo from 0 to 1. */
export type PageCorners = readonly [Point, Point, Point, Point];

/** A phone's main camera: its focal length in parts of the photo's long side. */
const usualFocalLength = 0.75;
const shortestSide = 8;

/** The page as if the phone had been held straight above it, as large as its longest sides in the photo. */
export function cutOutPage(photo: RgbaPicture, corners: PageCorners, expandRatio: number): RgbaPicture {
  const [a, b, c, d] = corners.map(([x, y]): Point => [x * photo.width, y * photo.height]) as unknown as PageCorners;
  if (![turn(a, b, c), turn(b, c, d), turn(c, d, a), turn(d, a, b)].every((size) => size > shortestSide ** 2)) {
    throw new RangeError("These corners are not those of a page");
  }
  const toPhoto = squareTo([a, b, c, d]);
  const [across, down] = [Math.max(length(a, b), length(d, c)), Math.max(length(a, d), length(b, c))];
  const ratio = pageRatio(toPhoto, photo) ?? across / down;
  const grown = 1 + expandRatio;
  const width = Math.round(Math.max(across, down * ratio) * grown);
  const height = Math.round(Math.max(down, across / ratio) * grown);
  const start = -expandRatio / 2;
  return redraw(photo, width, height, multiply(toPhoto, [grown / width, 0, start, 0, grown / height, start, 0, 0, 1]));
}

/** Width by height of the page itself: a side that leans away from the camera looks shorter than it is. */
function pageRatio([a, b, , d, e, , g, h]: Matrix, photo: RgbaPicture) {
  const focal = usualFocalLength * Math.max(photo.width, photo.height);
  const seen = (x: number, y: number, depth: number) =>
    Math.hypot((x - (depth * photo.width) / 2) / focal, (y - (depth * photo.height) / 2) / focal, depth);
  const ratio = seen(a, d, g) / seen(b, e, h);
  return Number.isFinite(ratio) && ratio > 0.02 && ratio < 50 ? ratio : undefined;
}

const length = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1]);
/** Above 0 where the way from the first to the third point turns right. */
const turn = (a: Point, b: Point, c: Point) => (b[0] - a[0]) * (c[1] - b[1]) - (b[1] - a[1]) * (c[0] - b[0]);
