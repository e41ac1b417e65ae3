import { expect, test } from "vitest";
import { litShape } from "./lit-shape.ts";
import { darkThings } from "./test-dark-things.ts";
import { disc, man, randomFrom, type Pen } from "./test-pen.ts";

const size = 200;

/** What is drawn in green in the middle of a picture, in the box that fits it. */
function look(background: string, draw: (pen: Pen) => void) {
  const pen = new OffscreenCanvas(size, size).getContext("2d", { willReadFrequently: true })!;
  pen.fillStyle = background;
  pen.fillRect(0, 0, size, size);
  pen.fillStyle = pen.strokeStyle = "rgb(40 240 160)";
  draw(pen);
  const { data } = pen.getImageData(0, 0, size, size);
  const lit = Array.from({ length: size * size }, (_, at) => at).filter((at) => data[at * 4 + 1]! > 180);
  const [columns, rows] = [lit.map((at) => at % size), lit.map((at) => Math.floor(at / size))];
  const [x, y] = [Math.min(...columns), Math.min(...rows)];
  const box = { x, y, width: Math.max(...columns) - x + 1, height: Math.max(...rows) - y + 1 };
  return litShape({ rgba: new Uint8Array(data), width: size, height: size }, box);
}

const night = "rgb(6 7 9)";

test.each<[string, string, string, (pen: Pen) => void]>([
  ["a man", "man", night, (pen) => man(pen, 80, 80, 40, true)],
  ["a small man", "man", night, (pen) => man(pen, 80, 80, 14, true)],
  ["a man by day", "man", "gray", (pen) => man(pen, 80, 80, 40, true)],
  ["a drop", "other", night, (pen) => darkThings["a drop"](pen, randomFrom(3), { x: 80, y: 80 }, 50)],
  ["a fir", "other", night, (pen) => darkThings["a fir"](pen, randomFrom(3), { x: 80, y: 80 }, 50)],
  ["a lit disc", "disc in the dark", night, (pen) => disc(pen, 100, 100, 16)],
  ["a far disc at dusk, in a wide box", "disc in the dark", "rgb(70 74 80)", (pen) => disc(pen, 100, 100, 4.5)],
  ["a lit disc by day", "other", "gray", (pen) => disc(pen, 100, 100, 16)],
])("%s is taken for: %s", (_, shape, background, draw) => {
  expect(look(background, draw)).toBe(shape);
});
