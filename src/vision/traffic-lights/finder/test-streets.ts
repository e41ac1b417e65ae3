import type { Box } from "./boxes.ts";
import type { Picture } from "./picture.ts";
import { darkThings, type DarkThing } from "./test-dark-things.ts";
import { misleadingScenes, usualLookAlikes, type MisleadingScene } from "./test-look-alikes.ts";
import { colour, disc, man, pick, randomFrom, shine, type Pen, type Random } from "./test-pen.ts";
import { hide, rain, tilt } from "./test-weather.ts";
import { green, red, type LightLabel } from "./traffic-light.ts";

/** A lamp that shines in a drawn street. */
export type DrawnLamp = Box & {
  readonly label: LightLabel;
  readonly housingWidth: number;
  readonly isForWalkers: boolean;
};
export type Street = { readonly picture: Picture; readonly lamps: readonly DrawnLamp[] };
export type StreetPlan = {
  readonly seed: number;
  readonly lamps: readonly [least: number, most: number];
  /** Beside each of them one of the other colour, about as near: at many a corner cars go while walkers wait. */
  readonly inPairs?: boolean;
  /** Things that could be taken for a lamp. */
  readonly misleading: readonly [least: number, most: number];
  /** Two or three things more, all of this kind. */
  readonly scene?: MisleadingScene;
  /** What makes it hard to see: rain, something before the lit lamps, a phone that is held so many degrees aslant. */
  readonly hardship?: "rain" | "hidden" | number;
  /** A night without street lamps: nothing can be seen but what shines. Of this kind one thing shines green there. */
  readonly dark?: DarkThing | "nothing else";
  /** What is seen behind them, in place of a drawn street. */
  readonly photo?: ImageBitmap;
};

const streetWidth = 1080;
const streetHeight = 1920;

/** A street as a phone's camera sees it from the kerb, by day, at dusk or at night. */
export function drawStreet(plan: StreetPlan): Street {
  const { pen, random, light, lamps } = paintStreet(plan);
  return { picture: photograph(pen, random, light), lamps };
}

/** The same street again and again, from a hand that never holds quite still. */
export function* filmStreet(plan: StreetPlan, pictures: number): Generator<Street> {
  const { pen, light, lamps } = paintStreet(plan);
  const frame = new OffscreenCanvas(streetWidth, streetHeight).getContext("2d", {
    alpha: false,
    willReadFrequently: true,
  })!;
  const random = randomFrom(~plan.seed);
  let [right, down] = [0, 0];
  for (let picture = 0; picture < pictures; picture++) {
    const scale = 1.03 + random(-0.015, 0.015);
    frame.setTransform(scale, 0, 0, scale, right - streetWidth * 0.015, down - streetHeight * 0.015);
    frame.filter = `brightness(${random(0.9, 1.12)})`;
    frame.drawImage(pen.canvas, 0, 0);
    const { e, f } = frame.getTransform();
    const seen = lamps.map((lamp) => ({
      ...lamp,
      x: lamp.x * scale + e,
      y: lamp.y * scale + f,
      width: lamp.width * scale,
      height: lamp.height * scale,
    }));
    yield { picture: photograph(frame, random, light), lamps: seen };
    right += random(-9, 9);
    down += random(-9, 9);
  }
}

function paintStreet({ seed, lamps, inPairs = false, misleading, scene, hardship, dark, photo }: StreetPlan) {
  const random = randomFrom(seed);
  const time = pick(random, ["day", "dusk", "night"] as const);
  const lights = { day: random(0.75, 1.05), dusk: random(0.4, 0.7), night: random(0.18, 0.4) };
  const light = dark ? random(0.01, 0.12) : lights[time];
  const canvas = new OffscreenCanvas(streetWidth, streetHeight);
  const pen = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
  if (photo) drawPhoto(pen, random, light, photo);
  else drawScenery(pen, random, light, !dark && time !== "day");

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
    const room = place(size * (inPairs ? 5 : 3), size * 4.2, 250, 1450);
    if (!room) continue;
    const at = { x: room.x + size, y: room.y + size * 0.5 };
    const label = random(0, 1) < 0.5 ? red : green;
    drawn.push(drawSignal(pen, random, at, size, light, label));
    if (!inPairs) continue;
    const beside = { x: at.x + size * random(1.2, 2.7), y: at.y + size * random(-0.4, 0.1) };
    drawn.push(drawSignal(pen, random, beside, size * random(0.8, 1.2), light, label === red ? green : red));
  }
  for (let left = Math.floor(random(misleading[0], misleading[1] + 1)); left > 0; left--) {
    const size = Math.exp(random(Math.log(14), Math.log(110)));
    const { draw, isOnTheRoad } = pick(random, usualLookAlikes);
    const room = isOnTheRoad ? place(size * 2.4, size * 1.6, 950, 1600) : place(size * 2.4, size * 1.6, 350, 1250);
    if (room) draw(pen, random, room, size, light);
  }
  for (let left = scene ? Math.floor(random(2, 4)) : 0; scene && left > 0; left--) {
    const size = Math.exp(random(Math.log(12), Math.log(80)));
    const room = place(size * 2.4, size * 1.6, 250, 1300);
    if (room) misleadingScenes[scene](pen, random, room, size, light);
  }
  if (dark && dark !== "nothing else") {
    const size = Math.exp(random(Math.log(12), Math.log(75)));
    const room = place(size * 2, size * 2, 250, 1300);
    if (room) darkThings[dark](pen, random, { x: room.x + size / 2, y: room.y + size / 2 }, size);
  }
  if (hardship === "rain") rain(pen, random, light);
  if (hardship === "hidden") for (const lamp of drawn) hide(pen, random, lamp, light);
  if (typeof hardship !== "number") return { pen, random, light, lamps: drawn };
  const seenAt = tilt(pen, hardship);
  const isInPicture = ({ x, y, width, height }: Box) =>
    x >= width && y >= height && x + 2 * width <= streetWidth && y + 2 * height <= streetHeight;
  return { pen, random, light, lamps: drawn.map((lamp) => ({ ...lamp, ...seenAt(lamp) })).filter(isInPicture) };
}

/** Some piece of it, as bright as the time of day lets it be. */
function drawPhoto(pen: Pen, random: Random, light: number, photo: ImageBitmap) {
  const scale = Math.max(streetWidth / photo.width, streetHeight / photo.height) * random(1, 1.6);
  const left = random(streetWidth - photo.width * scale, 0);
  const top = random(streetHeight - photo.height * scale, 0);
  pen.save();
  pen.filter = `brightness(${light})`;
  pen.drawImage(photo, left, top, photo.width * scale, photo.height * scale);
  pen.restore();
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

/** Two or three lamps in a dark housing, one of them lit. */
function drawSignal(
  pen: Pen,
  random: Random,
  at: { x: number; y: number },
  size: number,
  light: number,
  label: LightLabel,
): DrawnLamp {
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
  return { x: left, y: top, width: lamp, height: lamp, label, housingWidth: size, isForWalkers };
}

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
