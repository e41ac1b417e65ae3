import { expect, test } from "vitest";
import { frameColorScore, type RawFrame } from "./frame-color-score.ts";

const frame = (group: string, planes: readonly (readonly number[])[], width = 48, height = 48): RawFrame => ({
  format: { group },
  width,
  height,
  planes: planes.map((colour, place) => {
    const isWhole = group !== "yuv420" || place === 0;
    const bytesPerRow = (isWhole ? width : width / 2) * colour.length;
    const bytes = Uint8Array.from(
      { length: (bytesPerRow * height) / (isWhole ? 1 : 2) },
      (_, at) => colour[at % colour.length]!,
    );
    return { bytes, bytesPerRow };
  }),
});
/** All that an NV21 frame has: brightness, then pairs of V and U. */
const nv21 = (light: number, v: number, u: number): RawFrame => {
  const bytes = new Uint8Array(48 * 72).fill(light, 0, 48 * 48);
  for (let at = 48 * 48; at < bytes.length; at += 2) bytes.set([v, u], at);
  return { format: { group: "nv21" }, width: 48, height: 48, planes: [{ bytes, bytesPerRow: 48 }] };
};

const oneRedCell = frame("bgra8888", [[0, 0, 0, 255]]);
oneRedCell.planes[0]!.bytes.set([0, 0, 255], (1 * 48 + 1) * 4);
const onlyLight = { ...nv21(200, 0, 0), planes: [{ bytes: new Uint8Array(48 * 48).fill(200), bytesPerRow: 48 }] };

test.each<[string, RawFrame, number]>([
  ["red, BGRA", frame("bgra8888", [[0, 0, 255, 255]]), 1],
  ["blue, BGRA", frame("bgra8888", [[255, 0, 0, 255]]), 0],
  ["one red cell of 576", oneRedCell, 0.4 / 12 + 0.6 + 1 / 576],
  ["red, three planes", frame("yuv420", [[76], [85], [255]]), 1],
  // The same bytes with the colours swapped.
  ["blue, three planes", frame("yuv420", [[76], [255], [85]]), 0],
  ["grey, three planes", frame("yuv420", [[150], [128], [128]]), 0],
  ["green, NV21", nv21(150, 21, 44), 1],
  ["NV21 without its colours", onlyLight, 0],
  ["two planes", frame("yuv420", [[76], [85]]), 1],
  ["another format", frame("jpeg", [[1]]), 1],
])("%s", (_, picture, score) => {
  expect(frameColorScore(picture)).toBeCloseTo(score, 4);
});
