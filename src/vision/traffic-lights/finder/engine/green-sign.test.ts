import { expect, test } from "vitest";
import { colour, disc, man, type Pen } from "../test-pen.ts";
import { isGreenSign } from "./green-sign.ts";

const side = 40;
const green = colour(30, 240, 160);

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
  const pen = new OffscreenCanvas(side, side).getContext("2d")!;
  pen.fillStyle = colour(25, 26, 28);
  pen.fillRect(0, 0, side, side);
  pen.fillStyle = pen.strokeStyle = green;
  pen.lineWidth = 4;
  draw(pen);
  const picture = { rgba: pen.getImageData(0, 0, side, side).data, width: side, height: side };
  expect(isGreenSign(picture, { x: 8, y: 8, width: 24, height: 24 })).toBe(expected);
});
