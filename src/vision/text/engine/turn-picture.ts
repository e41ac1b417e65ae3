import type { Point } from "../corners.ts";
import type { Picture } from "./picture.ts";

type Size = { readonly width: number; readonly height: number };

/** Clockwise by quarters. */
export function turnPicture(picture: Picture, quarters: number): Picture {
  if (quarters === 0) return picture;
  const { pixels, width, height } = picture;
  const channels = pixels.length / (width * height);
  const turned = new Uint8Array(pixels.length);
  const size = quarters % 2 === 0 ? { width, height } : { width: height, height: width };
  const place = (x: number, y: number) => {
    const centre = turnPoint({ x: x + 0.5, y: y + 0.5 }, picture, quarters);
    return (Math.floor(centre.y) * size.width + Math.floor(centre.x)) * channels;
  };
  const first = place(0, 0);
  const right = width > 1 ? place(1, 0) - first : 0;
  const down = height > 1 ? place(0, 1) - first : 0;
  for (let y = 0, from = 0; y < height; y++) {
    for (let x = 0, to = first + y * down; x < width; x++, to += right) {
      for (let channel = 0; channel < channels; channel++) turned[to + channel] = pixels[from++]!;
    }
  }
  return { pixels: turned, ...size };
}

/** Where a point of a picture lies once that is turned clockwise. */
export function turnPoint({ x, y }: Point, { width, height }: Size, quarters: number): Point {
  switch (quarters) {
    case 1:
      return { x: height - y, y: x };
    case 2:
      return { x: width - x, y: height - y };
    case 3:
      return { x: y, y: width - x };
    default:
      return { x, y };
  }
}
