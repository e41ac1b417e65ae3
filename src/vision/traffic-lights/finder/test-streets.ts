import type { Box } from "./boxes.ts";
import type { Picture } from "./picture.ts";
import { green, red, type LightLabel } from "./traffic-light.ts";

/** A lamp that shines in a drawn street. */
export type DrawnLamp = Box & { readonly label: LightLabel; readonly housingWidth: number };
export type Street = { readonly picture: Picture; readonly lamps: readonly DrawnLamp[] };
export type StreetPlan = {
  readonly seed: number;
  readonly lamps: readonly [least: number, most: number];
  /** Things that could be taken for a lamp. */
  readonly misleading: readonly [least: number, most: number];
};

type Pen = OffscreenCanvasRenderingContext2D;
type Random = (least: number, most: number) => number;

export const streetWidth = 1080;
export const streetHeight = 1920;

/** Even numbers, the same for the same seed. */
function randomFrom(seed: number): Random {
  let state = Math.imul(seed + 1, 0x9e3779b1);
  return (least, most) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return least + (((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * (most - least);
  };
}

const pick = <T>(random: Random, choices: readonly T[]) => choices[Math.floor(random(0, choices.length))]!;
const colour = (red: number, green: number, blue: number, light = 1) =>
  `rgb(${Math.round(red * light)} ${Math.round(green * light)} ${Math.round(blue * light)})`;

/** A street as a phone's camera sees it from the kerb, by day, at dusk or at night. */
export function drawStreet({ seed, lamps, misleading }: StreetPlan): Street {
  const random = randomFrom(seed);
  const time = pick(random, ["day", "dusk", "night"] as const);
  const light = { day: random(0.75, 1.05), dusk: random(0.4, 0.7), night: random(0.18, 0.4) }[time];
  const canvas = new OffscreenCanvas(streetWidth, streetHeight);
  const pen = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
  drawScenery(pen, random, light, time !== "day");

  const taken: Box[] = [];
  /** A free place for something of this size. */
  const place = (width: number, height: number, top: number, bottom: number): Box | undefined => {
    for (let attempt = 0; attempt < 30; attempt++) {
      const box = { x: random(10, streetWidth - width - 10), y: random(top, bottom - height), width, height };
      const isFree = taken.every(
        (other) =>
          box.x + width < other.x ||
          other.x + other.width < box.x ||
          box.y + height < other.y ||
          other.y + other.height < box.y,
      );
      if (isFree) {
        taken.push(box);
        return box;
      }
    }
    return undefined;
  };
  const drawn: DrawnLamp[] = [];
  for (let left = Math.floor(random(lamps[0], lamps[1] + 1)); left > 0; left--) {
    const size = Math.exp(random(Math.log(10), Math.log(75)));
    const room = place(size * 3, size * 4.2, 250, 1450);
    if (room) drawn.push(drawSignal(pen, random, { x: room.x + size, y: room.y + size * 0.5 }, size, light));
  }
  for (let left = Math.floor(random(misleading[0], misleading[1] + 1)); left > 0; left--) {
    const size = Math.exp(random(Math.log(14), Math.log(110)));
    const { draw, isOnTheRoad } = pick(random, lookAlikes);
    const room = isOnTheRoad ? place(size * 2.4, size * 1.6, 950, 1600) : place(size * 2.4, size * 1.6, 350, 1250);
    if (room) draw(pen, random, room, size, light);
  }
  return { picture: photograph(pen, random, light), lamps: drawn };
}

function drawScenery(pen: Pen, random: Random, light: number, isDark: boolean) {
  const sky = pen.createLinearGradient(0, 0, 0, 900);
  const isGrey = random(0, 1) < 0.5;
  sky.addColorStop(0, isGrey ? colour(170, 178, 188, light) : colour(90, 140, 210, light));
  sky.addColorStop(1, isDark && random(0, 1) < 0.4 ? colour(230, 150, 110, light) : colour(205, 212, 220, light));
  pen.fillStyle = sky;
  pen.fillRect(0, 0, streetWidth, streetHeight);
  for (let x = -40; x < streetWidth;) {
    const width = random(120, 380);
    const top = random(80, 700);
    const tone = random(70, 190);
    pen.fillStyle = colour(tone + random(-8, 25), tone, tone + random(-25, 12), light);
    pen.fillRect(x, top, width, 1300 - top);
    const gap = random(34, 70);
    for (let y = top + 20; y < 1150; y += gap) {
      for (let at = x + 12; at < x + width - 20; at += gap) {
        const isLit = isDark && random(0, 1) < 0.3;
        pen.fillStyle = isLit ? colour(255, random(190, 235), random(110, 200)) : colour(60, 72, 85, light);
        pen.fillRect(at, y, gap * 0.5, gap * 0.6);
      }
    }
    x += width + random(0, 60);
  }
  for (let tree = Math.floor(random(0, 5)); tree > 0; tree--) {
    const x = random(0, streetWidth);
    const y = random(500, 1000);
    pen.fillStyle = colour(85, 65, 45, light);
    pen.fillRect(x - 9, y, 18, 1300 - y);
    for (let leaf = 0; leaf < 160; leaf++) {
      pen.fillStyle = colour(random(30, 95), random(85, 150), random(20, 60), light);
      disc(pen, x + random(-110, 110), y + random(-130, 80), random(8, 30));
    }
  }
  const road = random(75, 115);
  pen.fillStyle = colour(road, road + 2, road + 6, light);
  pen.fillRect(0, 1250, streetWidth, 670);
  pen.fillStyle = colour(225, 225, 220, light);
  for (let x = random(0, 60); x < streetWidth; x += 130) {
    pen.beginPath();
    pen.moveTo(x + (540 - x) * 0.35, 1300);
    pen.lineTo(x + 45 + (540 - x) * 0.35, 1300);
    pen.lineTo(x + 70, 1750);
    pen.lineTo(x, 1750);
    pen.fill();
  }
}

function disc(pen: Pen, x: number, y: number, radius: number) {
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fill();
}

/** Somebody who stands or walks, in a square of this size. */
function man(pen: Pen, x: number, y: number, size: number, walks: boolean) {
  const unit = size / 10;
  const limb = (x0: number, y0: number, x1: number, y1: number, thick: number) => {
    pen.lineWidth = thick * unit;
    pen.beginPath();
    pen.moveTo(x + x0 * unit, y + y0 * unit);
    pen.lineTo(x + x1 * unit, y + y1 * unit);
    pen.stroke();
  };
  pen.lineCap = "round";
  disc(pen, x + 5 * unit, y + 1.5 * unit, 1.05 * unit);
  const stride = walks ? 1.9 : 0.7;
  limb(5, 3.4, 5, 5.8, walks ? 1.9 : 2.6);
  limb(5, 5.8, 5 - stride, 9.1, 1.1);
  limb(5, 5.8, 5 + stride, 9.1, 1.1);
  limb(5, 3.4, 4.4 - stride, 5.6, 0.9);
  limb(5, 3.4, 5.6 + stride, 5.6, 0.9);
}

/** What shines is drawn into the open path's style: a core, burnt out or not, and the light around it. */
function shine(pen: Pen, colours: readonly [string, string], glow: number, draw: () => void) {
  pen.save();
  pen.fillStyle = pen.strokeStyle = colours[0];
  pen.shadowColor = colours[0];
  pen.shadowBlur = glow;
  draw();
  pen.restore();
  if (colours[1] === colours[0]) return;
  pen.save();
  pen.fillStyle = pen.strokeStyle = colours[1];
  draw();
  pen.restore();
}

/** Two or three lamps in a dark housing, one of them lit. */
function drawSignal(pen: Pen, random: Random, at: { x: number; y: number }, size: number, light: number): DrawnLamp {
  const label = random(0, 1) < 0.5 ? red : green;
  const isForWalkers = random(0, 1) < 0.65;
  const count = isForWalkers ? 2 : 3;
  const dark = random(18, 42);
  pen.fillStyle = colour(95, 98, 102, light);
  pen.fillRect(at.x + size * 0.45, at.y + size * count, size * 0.12, 1400 - at.y);
  pen.fillStyle = colour(dark, dark + 2, dark + 4, 0.4 + light * 0.6);
  pen.beginPath();
  pen.roundRect(at.x, at.y, size, size * count * 0.98, size * 0.12);
  pen.fill();
  const lamp = size * 0.8;
  const left = at.x + size * 0.1;
  const topOf = (place: number) => at.y + size * (0.09 + place * 0.96);
  for (let place = 0; place < count; place++) {
    pen.fillStyle = colour(dark + 14, dark + 14, dark + 16, 0.4 + light * 0.6);
    disc(pen, left + lamp / 2, topOf(place) + lamp / 2, lamp / 2);
  }
  const lit = label === red ? 0 : count - 1;
  const top = topOf(lit);
  const tint =
    label === red
      ? colour(random(225, 255), random(25, 85), random(20, 60))
      : colour(random(10, 80), random(215, 255), random(140, 205));
  // A night's lamp is too much for the camera: white in the middle, its colour only around.
  const isBurntOut = light < 0.6 && random(0, 1) < 0.3;
  const glow = size * random(0.05, light < 0.6 ? 0.5 : 0.15);
  if (isForWalkers) {
    shine(pen, [tint, tint], glow, () => man(pen, left, top, lamp, label === green));
  } else {
    const [x, y] = [left + lamp / 2, top + lamp / 2];
    shine(pen, [tint, tint], glow, () => disc(pen, x, y, lamp * 0.47));
    if (isBurntOut) {
      const core = pen.createRadialGradient(x, y, 0, x, y, lamp * 0.4);
      core.addColorStop(0, "rgb(255 255 250)");
      core.addColorStop(0.6, label === red ? "rgb(255 225 205)" : "rgb(225 255 245)");
      core.addColorStop(1, tint);
      pen.fillStyle = core;
      disc(pen, x, y, lamp * 0.4);
    }
  }
  // Seconds that count down stand where the other lamp is dark.
  if (isForWalkers && random(0, 1) < 0.25) {
    pen.fillStyle = tint;
    pen.font = `bold ${lamp * 0.8}px sans-serif`;
    pen.textAlign = "center";
    pen.fillText(String(Math.floor(random(1, 60))), left + lamp / 2, topOf(1 - lit) + lamp * 0.8, lamp);
  }
  return { x: left, y: top, width: lamp, height: lamp, label, housingWidth: size };
}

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

const lookAlikes: readonly { readonly draw: Drawing; readonly isOnTheRoad?: boolean }[] = [
  { draw: pharmacyCross },
  { draw: exitSign },
  { draw: shopWriting },
  { draw: freeTaxi, isOnTheRoad: true },
  { draw: rearLights, isOnTheRoad: true },
  { draw: umbrella, isOnTheRoad: true },
  { draw: litWindow },
];

/** What a hand and a sensor make of it: movement and grain. */
function photograph(pen: Pen, random: Random, light: number): Picture {
  const angle = random(0, Math.PI);
  const path = random(0, 1) < 0.4 ? random(1.5, 5) : random(0.3, 1.5);
  const grain = light < 0.3 ? random(4, 12) : random(1, 5);
  let noise = Math.floor(random(1, 2 ** 31));
  const { data: scene } = pen.getImageData(0, 0, streetWidth, streetHeight);
  const rgba = new Uint8ClampedArray(scene.length);
  const half = Math.max(path / 2, 0.75);
  const step = (Math.round(Math.sin(angle) * half) * streetWidth + Math.round(Math.cos(angle) * half)) * 4;
  const last = scene.length - 4;
  for (let at = 0; at <= last; at += 4) {
    noise ^= noise << 13;
    noise ^= noise >>> 17;
    noise ^= noise << 5;
    const change = ((noise & 255) / 127.5 - 1) * grain;
    const other = (((noise >>> 8) & 255) / 127.5 - 1) * grain;
    const before = Math.min(Math.max(at - step, 0), last);
    const after = Math.min(Math.max(at + step, 0), last);
    rgba[at] = (scene[before]! + scene[at]! + scene[after]!) / 3 + change;
    rgba[at + 1] = (scene[before + 1]! + scene[at + 1]! + scene[after + 1]!) / 3 + change * 0.8;
    rgba[at + 2] = (scene[before + 2]! + scene[at + 2]! + scene[after + 2]!) / 3 + other;
    rgba[at + 3] = 255;
  }
  return { rgba, width: streetWidth, height: streetHeight };
}
