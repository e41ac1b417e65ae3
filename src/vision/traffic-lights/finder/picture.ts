import type { Box } from "./boxes.ts";

/** Upright pixels: red, green, blue and a spare byte each, full range, row after row without gaps. */
export type Picture = {
  readonly rgba: Uint8Array | Uint8ClampedArray;
  readonly width: number;
  readonly height: number;
};

export function checkPicture({ rgba, width, height }: Picture) {
  const isWhole = Number.isInteger(width) && Number.isInteger(height) && width > 0 && height > 0;
  if (!isWhole || rgba.length < width * height * 4) {
    throw new RangeError(`${rgba.length} bytes are no picture of ${width} × ${height} pixels`);
  }
}

/** What lies in the box, which must lie in the picture. Whole rows aren't copied. */
export function cutPicture({ rgba, width }: Picture, box: Box): Picture {
  if (box.width === width) {
    const from = box.y * width * 4;
    return { rgba: rgba.subarray(from, from + box.height * width * 4), width, height: box.height };
  }
  const cut = new Uint8Array(box.width * box.height * 4);
  for (let row = 0; row < box.height; row++) {
    const from = ((box.y + row) * width + box.x) * 4;
    cut.set(rgba.subarray(from, from + box.width * 4), row * box.width * 4);
  }
  return { rgba: cut, width: box.width, height: box.height };
}
