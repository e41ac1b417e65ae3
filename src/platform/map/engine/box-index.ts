import Flatbush from "flatbush";
import type { Box } from "./geometry.ts";

/** Finds boxes by where they lie. Without any there is one that stands for nothing: an index can't be empty. */
export function indexOf(boxes: readonly Box[]): Flatbush {
  const index = new Flatbush(Math.max(1, boxes.length));
  for (const box of boxes) index.add(...box);
  if (boxes.length === 0) index.add(0, 0, 0, 0);
  index.finish();
  return index;
}
