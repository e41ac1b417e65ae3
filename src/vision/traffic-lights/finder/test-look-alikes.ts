import type { Box } from "./boxes.ts";
import { colour, disc, man, pick, shine, type Pen, type Random } from "./test-pen.ts";

/** Draws something into a box that is 2.4 times as wide as `size` and 1.6 times as high. */
type Drawing = (pen: Pen, random: Random, at: Box, size: number, light: number) => void;

const signs = ["药房", "超市", "便利店", "火锅", "银行", "烟酒", "理发", "网吧", "中医", "水果", "24小时"];

const pharmacyCross: Drawing = (pen, random, { x, y }, size, light) => {
  const bar = size / 3;
  const tint = colour(random(0, 60), random(190, 255), random(90, 160));
  if (random(0, 1) < 0.5) {
    pen.fillStyle = colour(30, 32, 34, 0.4 + light * 0.6);
    pen.fillRect(x - bar * 0.3, y - bar * 0.3, size + bar * 0.6, size + bar * 0.6);
  }
  shine(pen, [tint, tint], size * random(0, 0.3), () => {
    pen.fillRect(x + bar, y, bar, size);
    pen.fillRect(x, y + bar, size, bar);
  });
};

const exitSign: Drawing = (pen, random, { x, y }, size) => {
  const tint = colour(random(0, 40), random(150, 225), random(80, 140));
  const isInverted = random(0, 1) < 0.4;
  pen.fillStyle = isInverted ? colour(235, 250, 240) : tint;
  pen.fillRect(x, y, size * 2.2, size);
  pen.fillStyle = pen.strokeStyle = isInverted ? tint : colour(235, 255, 245);
  man(pen, x + size * 0.1, y + size * 0.08, size * 0.85, true);
  pen.font = `bold ${size * 0.5}px sans-serif`;
  pen.textAlign = "left";
  pen.fillText("出口", x + size, y + size * 0.68, size);
};

const shopWriting: Drawing = (pen, random, { x, y }, size, light) => {
  const isRed = random(0, 1) < 0.6;
  const tint = isRed ? colour(255, random(20, 70), random(20, 60)) : colour(random(20, 70), 235, random(120, 170));
  const board = random(20, 200);
  pen.fillStyle = colour(board, board, board, light);
  pen.fillRect(x, y, size * 2.3, size * 1.1);
  pen.font = `bold ${size * 0.8}px sans-serif`;
  pen.textAlign = "left";
  shine(pen, [tint, tint], size * random(0, 0.2), () =>
    pen.fillText(pick(random, signs), x + size * 0.1, y + size * 0.85, size * 2.1),
  );
};

const freeTaxi: Drawing = (pen, random, { x, y }, size) => {
  pen.fillStyle = colour(20, 20, 22);
  pen.fillRect(x, y, size * 1.5, size * 0.75);
  const tint = random(0, 1) < 0.6 ? colour(255, 50, 40) : colour(50, 245, 150);
  pen.font = `bold ${size * 0.6}px sans-serif`;
  pen.textAlign = "left";
  shine(pen, [tint, tint], size * 0.1, () => pen.fillText("空车", x + size * 0.1, y + size * 0.6, size * 1.3));
};

const rearLights: Drawing = (pen, random, { x, y }, size, light) => {
  const body = random(30, 220);
  pen.fillStyle = colour(body, body + random(-20, 20), body + random(-20, 20), light);
  pen.beginPath();
  pen.roundRect(x, y, size * 2.2, size * 1.2, size * 0.2);
  pen.fill();
  pen.fillStyle = colour(40, 48, 56, light);
  pen.fillRect(x + size * 0.3, y + size * 0.1, size * 1.6, size * 0.35);
  const isBraking = random(0, 1) < 0.5;
  const tint = colour(isBraking ? 255 : 190, isBraking ? 60 : 20, isBraking ? 50 : 25);
  const isRound = random(0, 1) < 0.4;
  shine(pen, [tint, tint], isBraking ? size * 0.25 : 0, () => {
    for (const side of [0.22, 1.98]) {
      if (isRound) disc(pen, x + size * side, y + size * 0.7, size * 0.13);
      else pen.fillRect(x + size * (side - 0.17), y + size * 0.6, size * 0.34, size * 0.16);
    }
  });
};

const umbrella: Drawing = (pen, random, { x, y }, size, light) => {
  pen.fillStyle = random(0, 1) < 0.5 ? colour(225, 35, 45, light) : colour(20, 160, 110, light);
  pen.beginPath();
  pen.arc(x + size * 0.7, y + size * 0.7, size * 0.7, Math.PI, 0);
  pen.fill();
  pen.fillStyle = colour(50, 50, 60, light);
  pen.fillRect(x + size * 0.4, y + size * 0.75, size * 0.6, size * 0.8);
};

const litWindow: Drawing = (pen, random, { x, y }, size) => {
  pen.fillStyle = pick(random, [
    colour(255, 150, 80),
    colour(150, 255, 200),
    colour(255, 90, 70),
    colour(90, 200, 255),
  ]);
  pen.fillRect(x, y, size * 0.8, size);
  pen.fillStyle = colour(50, 50, 55);
  pen.fillRect(x + size * 0.37, y, size * 0.06, size);
};

type LookAlike = { readonly draw: Drawing; readonly isOnTheRoad?: boolean };

/** What stands in any street. */
export const usualLookAlikes: readonly LookAlike[] = [
  { draw: pharmacyCross },
  { draw: exitSign },
  { draw: shopWriting },
  { draw: freeTaxi, isOnTheRoad: true },
  { draw: rearLights, isOnTheRoad: true },
  { draw: umbrella, isOnTheRoad: true },
  { draw: litWindow },
];

const litGreen = (random: Random) => colour(random(0, 100), random(190, 255), random(70, 205));

/** A case in which something shines. Some are of many small diodes. */
function board(pen: Pen, random: Random, box: Box, light: number, drawLit: (tint: string) => void) {
  const shade = random(6, 60);
  pen.fillStyle = colour(shade, shade, shade + 2, 0.4 + light * 0.6);
  pen.beginPath();
  pen.roundRect(box.x, box.y, box.width, box.height, box.height * random(0, 0.15));
  pen.fill();
  const tint = litGreen(random);
  shine(pen, [tint, tint], box.height * random(0, 0.2), () => drawLit(tint));
  if (random(0, 1) < 0.6) return;
  pen.fillStyle = colour(shade, shade, shade + 2, 0.4 + light * 0.6);
  const gap = box.height / random(8, 24);
  for (let x = box.x; x < box.x + box.width; x += gap) pen.fillRect(x, box.y, gap * 0.3, box.height);
  for (let y = box.y; y < box.y + box.height; y += gap) pen.fillRect(box.x, y, box.width, gap * 0.3);
}

function arrow(pen: Pen, x: number, y: number, size: number, turns: number) {
  pen.save();
  pen.translate(x + size / 2, y + size / 2);
  pen.rotate(turns * Math.PI * 2);
  pen.lineWidth = size * 0.15;
  pen.beginPath();
  pen.moveTo(0, size * 0.42);
  pen.lineTo(0, -size * 0.36);
  pen.moveTo(-size * 0.3, -size * 0.08);
  pen.lineTo(0, -size * 0.4);
  pen.lineTo(size * 0.3, -size * 0.08);
  pen.stroke();
  pen.restore();
}

function write(pen: Pen, text: string, x: number, y: number, size: number, width = size * text.length) {
  pen.font = `bold ${size * 0.9}px sans-serif`;
  pen.textAlign = "left";
  pen.fillText(text, x, y + size * 0.82, width);
}

function runningMan(pen: Pen, random: Random, x: number, y: number, size: number) {
  pen.save();
  pen.translate(x + size / 2, y + size / 2);
  pen.rotate(random(-0.4, 0.4));
  if (random(0, 1) < 0.5) pen.scale(-1, 1);
  man(pen, -size / 2, -size / 2, size, true);
  pen.restore();
}

const gateLamp: Drawing = (pen, random, { x, y }, size, light) => {
  const side = size * random(1, 1.6);
  pen.fillStyle = colour(120, 122, 126, light);
  if (random(0, 1) < 0.6) pen.fillRect(x + side * 0.42, y + side, side * 0.16, size * 4);
  const radius = size * random(0.3, 0.46);
  board(pen, random, { x, y, width: side, height: side }, light, () => disc(pen, x + side / 2, y + side / 2, radius));
};

const exitMan: Drawing = (pen, random, { x, y }, size, light) => {
  const beside = pick(random, ["", "arrow", "arrow", "出口", "EXIT", "man"]);
  const width = size * (beside === "" ? 1.2 : 2.3);
  board(pen, random, { x, y, width, height: size * 1.15 }, light, () => {
    const isFirst = random(0, 1) < 0.6 || beside === "";
    const [manAt, otherAt] = isFirst ? [0.1, 1.25] : [1.25, 0.1];
    runningMan(pen, random, x + size * manAt, y + size * 0.08, size);
    const other = x + size * otherAt;
    if (beside === "arrow") arrow(pen, other, y + size * 0.08, size, random(0, 1) < 0.5 ? 0.25 : 0.75);
    else if (beside === "man") runningMan(pen, random, other, y + size * 0.08, size);
    else if (beside !== "") write(pen, beside, other, y + size * 0.3, size * 0.55, size * 0.95);
  });
};

const laneArrow: Drawing = (pen, random, { x, y }, size, light) => {
  const turn = pick(random, [0, 0.5, 0.5, 0.25, 0.75]);
  for (let lane = Math.floor(random(1, 3)); lane > 0; lane--) {
    const left = x + (lane - 1) * size * 1.3;
    board(pen, random, { x: left, y, width: size * 1.15, height: size * 1.15 }, light, () =>
      arrow(pen, left + size * 0.08, y + size * 0.08, size, turn),
    );
  }
};

const freePlaces: Drawing = (pen, random, { x, y }, size, light) => {
  const count = String(Math.floor(random(1, 400)));
  board(pen, random, { x, y, width: size * 2.3, height: size * 1.2 }, light, () => {
    if (random(0, 1) < 0.5) arrow(pen, x + size * 0.1, y + size * 0.1, size, random(0, 1) < 0.5 ? 0.25 : 0);
    else write(pen, "P", x + size * 0.2, y + size * 0.1, size);
    write(pen, count, x + size * 1.15, y + size * 0.1, size, size * 1.05);
  });
};

const litShopSign: Drawing = (pen, random, { x, y }, size, light) => {
  const text = pick(random, [...signs, "营业中", "欢迎光临", "茶", "酒", "面"]);
  const isUpright = text.length < 3 && random(0, 1) < 0.5;
  const box = isUpright
    ? { x, y, width: size * 0.9, height: size * 0.85 * text.length }
    : { x, y, width: Math.min(text.length * size, size * 2.4), height: size * 1.1 };
  board(pen, random, box, light, () => {
    if (isUpright)
      text.split("").forEach((letter, row) => write(pen, letter, x + size * 0.08, y + row * size * 0.8, size * 0.8));
    else write(pen, text, x + size * 0.05, y + size * 0.05, size, box.width - size * 0.1);
  });
};

const litCross: Drawing = (pen, random, { x, y }, size, light) => {
  const bar = size / random(2.6, 3.4);
  const middle = (size - bar) / 2;
  const edge = size * 0.12;
  board(pen, random, { x, y, width: size + 2 * edge, height: size + 2 * edge }, light, () => {
    pen.fillRect(x + edge + middle, y + edge, bar, size);
    pen.fillRect(x + edge, y + edge + middle, size, bar);
  });
};

const chargingPost: Drawing = (pen, random, { x, y }, size, light) => {
  const tone = random(130, 240);
  pen.fillStyle = colour(tone, tone, tone, light);
  pen.fillRect(x, y, size * 1.3, size * 3);
  const kind = pick(random, ["dot", "ring", "bar", "plug"]);
  board(pen, random, { x: x + size * 0.15, y: y + size * 0.15, width: size, height: size }, light, () => {
    const [middleX, middleY] = [x + size * 0.65, y + size * 0.65];
    if (kind === "dot") disc(pen, middleX, middleY, size * random(0.12, 0.3));
    else if (kind === "bar") pen.fillRect(x + size * 0.25, middleY - size * 0.1, size * 0.8, size * 0.2);
    else if (kind === "plug") write(pen, "充", x + size * 0.25, y + size * 0.25, size * 0.8);
    else {
      pen.lineWidth = size * 0.1;
      pen.beginPath();
      pen.arc(middleX, middleY, size * 0.33, 0, Math.PI * 2);
      pen.stroke();
    }
  });
};

/** Green things in dark cases, each of which fools somebody who only looks for a lit lamp in its housing. */
export const misleadingScenes = {
  "a gate's lamp": gateLamp,
  "an exit's running man": exitMan,
  "a lane's arrow": laneArrow,
  "a car park's free places": freePlaces,
  "a lit shop sign": litShopSign,
  "a pharmacy's cross": litCross,
  "a charging post": chargingPost,
} as const satisfies Record<string, Drawing>;
export type MisleadingScene = keyof typeof misleadingScenes;
