/** A point of the searched picture. */
export type Point = readonly [x: number, y: number];
/** What the model says of each cell, from 0 to 1: it lies in a sheet, at a sheet's edge, at a sheet's corner. */
export type Cells = { readonly inside: Float32Array; readonly edge: Float32Array; readonly corner: Float32Array };
export type Area = { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };

/** The side of the picture that is searched, in pixels. */
export const pictureSide = 640;
/** The model answers for so many cells in each direction. */
export const cellCount = 64;
export const cellSize = pictureSide / cellCount;

/** Smaller than this share of the picture nothing can be read anyway. */
export const smallestShare = 0.02;

export const inPixels = ([x, y]: Point): Point => [x * cellSize, y * cellSize];

/** What the model says between the middles of four cells; with a region, of this sheet alone. */
export function between(cells: Float32Array, x: number, y: number, region?: Uint8Array) {
  const [left, top] = [Math.floor(x - 0.5), Math.floor(y - 0.5)];
  const [shareX, shareY] = [x - 0.5 - left, y - 0.5 - top];
  let value = 0;
  for (let k = 0; k < 4; k++) {
    const column = Math.min(cellCount - 1, Math.max(0, left + (k & 1)));
    const row = Math.min(cellCount - 1, Math.max(0, top + (k >> 1)));
    const i = row * cellCount + column;
    if (region && !region[i] && cells[i]! >= 0.5) continue;
    value += cells[i]! * (k & 1 ? shareX : 1 - shareX) * (k >> 1 ? shareY : 1 - shareY);
  }
  return value;
}
