import type { Corners } from "../text/corners.ts";
import { areaWithin, asBlock, type BlockCorners } from "../text/ocr-text-block.ts";

/** A sheet or card in a picture. Its corners are parts of the upright picture, from 0 to 1. */
export type DocumentQuad = BlockCorners & {
  /** 1 is the whole picture. */
  readonly area: number;
  /** The picture's width by its height: without it no angle can be told from the corners. */
  readonly pictureRatio: number;
};

/** @param corners clockwise from the top left one */
export function quadOf(corners: Corners, pictureRatio: number): DocumentQuad {
  return { ...asBlock(corners), area: areaWithin(corners), pictureRatio };
}

/** As the painter of outlines takes them: row by row. */
export function outlineOfQuad({ topLeft, topRight, bottomLeft, bottomRight }: BlockCorners): Corners {
  return [topLeft, topRight, bottomLeft, bottomRight];
}
