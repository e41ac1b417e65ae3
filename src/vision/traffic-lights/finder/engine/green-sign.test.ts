import { expect, test } from "vitest";
import type { Box } from "../boxes.ts";
import { colour, disc, man, type Pen } from "../test-pen.ts";
import { isGreenSign } from "./green-sign.ts";

const side = 40;
const green = colour(30, 240, 160);

/** Whether what shines in a dark case is taken for a sign. */
function isSign(draw: (pen: Pen) => void, lineWidth: number, box: Box) {
  const pen = new OffscreenCanvas(side, side).getContext("2d")!;
  pen.fillStyle = colour(25, 26, 28);
  pen.fillRect(0, 0, side, side);
  pen.fillStyle = pen.strokeStyle = green;
  pen.lineWidth = lineWidth;
  draw(pen);
  return isGreenSign({ rgba: pen.getImageData(0, 0, side, side).data, width: side, height: side }, box);
}

test.each<[string, boolean, (pen: Pen) => void]>([
  ["a pharmacy's cross", true, (pen) => (pen.fillRect(17, 8, 6, 24), pen.fillRect(8, 17, 24, 6))],
  ["a charging post's ring", true, (pen) => (pen.arc(20, 20, 10, 0, 2 * Math.PI), pen.stroke())],
  ["a round lamp", false, (pen) => disc(pen, 20, 20, 12)],
  [
    "a lamp that is too bright for the camera",
    false,
    (pen) => {
      disc(pen, 20, 20, 12);
      pen.fillStyle = "white";
      disc(pen, 20, 20, 7);
    },
  ],
  ["a green man", false, (pen) => man(pen, 8, 8, 24, true)],
])("%s: a sign and no lamp is %s", (_, expected, draw) => {
  expect(isSign(draw, 4, { x: 8, y: 8, width: 24, height: 24 })).toBe(expected);
});

test.each<[string, boolean, (pen: Pen) => void]>([
  ["a charging post's ring", true, (pen) => (pen.arc(20, 20, 5.5, 0, 2 * Math.PI), pen.stroke())],
  ["a round lamp", false, (pen) => disc(pen, 20, 20, 6)],
  ["a round lamp behind a pole", false, (pen) => (disc(pen, 20, 20, 6), pen.clearRect(18, 0, 4, side))],
  ["a green man", false, (pen) => man(pen, 14, 14, 12, true)],
])("%s far away, of which only a part is boxed: a sign and no lamp is %s", (_, expected, draw) => {
  expect(isSign(draw, 2, { x: 16, y: 14, width: 8, height: 12 })).toBe(expected);
});
