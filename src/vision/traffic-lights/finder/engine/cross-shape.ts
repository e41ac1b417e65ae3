import type { Box } from "../boxes.ts";
import type { Picture } from "../picture.ts";

/** From the middle, in halves of the box: on the bars of a cross, and in its four corners, which a disc fills. */
const bars = [
  [-0.7, 0],
  [0.7, 0],
  [0, -0.7],
  [0, 0.7],
] as const;
const corners = [
  [-0.6, -0.6],
  [0.6, -0.6],
  [-0.6, 0.6],
  [0.6, 0.6],
] as const;

/** Whether something green is a pharmacy's sign. Before a dark board it looks much like a lamp in its housing. */
export function isCross({ rgba, width, height }: Picture, box: Box) {
  if (
    Math.min(box.width, box.height) < 10 ||
    Math.max(box.width, box.height) > Math.min(box.width, box.height) * 1.35
  ) {
    return false;
  }
  /** How green it is there, as the mean of a few pixels. */
  const greenAt = ([right, down]: readonly [number, number]) => {
    const reach = Math.max(Math.floor(box.width / 24), 0);
    const middleX = Math.round(box.x + (box.width * (1 + right)) / 2 - 0.5);
    const middleY = Math.round(box.y + (box.height * (1 + down)) / 2 - 0.5);
    let sum = 0;
    for (let y = middleY - reach; y <= middleY + reach; y++) {
      for (let x = middleX - reach; x <= middleX + reach; x++) {
        const at = (Math.min(Math.max(y, 0), height - 1) * width + Math.min(Math.max(x, 0), width - 1)) * 4;
        sum += rgba[at + 1]! - rgba[at]!;
      }
    }
    return sum / (2 * reach + 1) ** 2;
  };
  const middle = greenAt([0, 0]);
  const leastBar = Math.min(...bars.map(greenAt));
  const greenestCorner = Math.max(...corners.map(greenAt));
  return middle > 40 && leastBar > middle * 0.55 && greenestCorner < leastBar * 0.55;
}
