import type { Box } from "./boxes.ts";
import { colour, disc, shine, type Pen, type Random } from "./test-pen.ts";

/** Draws something that shines into a square of this size. */
type Drawing = (pen: Pen, random: Random, at: Pick<Box, "x" | "y">, size: number) => void;

/** What shines and has no case. */
const glowing =
  (draw: (pen: Pen, random: Random, at: Pick<Box, "x" | "y">, size: number) => void): Drawing =>
  (pen, random, at, size) => {
    const tint = colour(random(0, 90), random(185, 255), random(90, 205));
    shine(pen, [tint, tint], size * random(0, 0.35), () => draw(pen, random, at, size));
  };

/** Through points that are told in parts of the size. */
function fillShape(pen: Pen, { x, y }: Pick<Box, "x" | "y">, size: number, points: readonly [number, number][]) {
  pen.beginPath();
  for (const [right, down] of points) pen.lineTo(x + right * size, y + down * size);
  pen.fill();
}

const shopDisc = glowing((pen, _, { x, y }, size) => disc(pen, x + size / 2, y + size / 2, size / 2));

const discWithTick: Drawing = (pen, random, at, size) => {
  shopDisc(pen, random, at, size);
  pen.strokeStyle = random(0, 1) < 0.5 ? colour(250, 255, 252) : colour(5, 30, 18);
  pen.lineWidth = size * random(0.08, 0.15);
  pen.beginPath();
  pen.moveTo(at.x + size * 0.27, at.y + size * 0.52);
  pen.lineTo(at.x + size * 0.44, at.y + size * 0.69);
  pen.lineTo(at.x + size * 0.74, at.y + size * 0.34);
  pen.stroke();
};

const bottle = glowing((pen, random, { x, y }, size) => {
  const [wide, neck] = [size * random(0.3, 0.42), size * random(0.1, 0.16)];
  const middle = x + size / 2;
  pen.fillRect(middle - neck / 2, y, neck, size * 0.4);
  pen.beginPath();
  pen.roundRect(middle - wide / 2, y + size * 0.3, wide, size * 0.7, wide * 0.3);
  pen.fill();
});

const drop = glowing((pen, random, { x, y }, size) => {
  const radius = size * random(0.28, 0.36);
  const [middle, low] = [x + size / 2, y + size - radius];
  disc(pen, middle, low, radius);
  pen.beginPath();
  pen.moveTo(middle, y);
  pen.lineTo(middle + radius * 0.92, low - radius * 0.38);
  pen.lineTo(middle - radius * 0.92, low - radius * 0.38);
  pen.fill();
});

const star = glowing((pen, _, at, size) =>
  fillShape(
    pen,
    at,
    size,
    Array.from({ length: 10 }, (_point, corner) => {
      const turn = (corner * Math.PI) / 5;
      const reach = corner % 2 === 0 ? 0.5 : 0.2;
      return [0.5 + Math.sin(turn) * reach, 0.5 - Math.cos(turn) * reach];
    }),
  ),
);

const fir = glowing((pen, _, at, size) => {
  for (const top of [0, 0.25, 0.5]) {
    fillShape(pen, at, size, [
      [0.5, top],
      [0.65 + top * 0.3, top + 0.4],
      [0.35 - top * 0.3, top + 0.4],
    ]);
  }
  pen.fillRect(at.x + size * 0.45, at.y + size * 0.85, size * 0.1, size * 0.15);
});

const leaf = glowing((pen, random, { x, y }, size) => {
  pen.beginPath();
  pen.ellipse(x + size / 2, y + size / 2, size / 2, size * random(0.18, 0.28), random(0.6, 2.4), 0, Math.PI * 2);
  pen.fill();
});

const letter = glowing((pen, random, { x, y }, size) => {
  const text = "茶药酒面诊牙花食AHKR5"[Math.floor(random(0, 13))]!;
  pen.font = `${random(0, 1) < 0.5 ? "bold " : ""}${size}px sans-serif`;
  pen.textAlign = "left";
  pen.fillText(text, x, y + size * 0.88);
});

const powerLamp = glowing((pen, random, { x, y }, size) => {
  const high = size * random(0.4, 1);
  pen.beginPath();
  pen.roundRect(x + size * 0.2, y + size - high, size * random(0.3, 0.6), high, size * random(0, 0.2));
  pen.fill();
});

/** Green things that shine alone in the dark, where no case and no housing can be seen. */
export const darkThings = {
  "a lit disc": shopDisc,
  "a disc with a tick": discWithTick,
  "a bottle": bottle,
  "a drop": drop,
  "a star": star,
  "a fir": fir,
  "a leaf": leaf,
  "a letter": letter,
  "a device's lamp": powerLamp,
} as const satisfies Record<string, Drawing>;
export type DarkThing = keyof typeof darkThings;
