export type Pen = OffscreenCanvasRenderingContext2D;
export type Random = (least: number, most: number) => number;

/** Even numbers, the same for the same seed. */
export function randomFrom(seed: number): Random {
  let state = Math.imul(seed + 1, 0x9e3779b1);
  return (least, most) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return least + (((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * (most - least);
  };
}

export const pick = <T>(random: Random, choices: readonly T[]) => choices[Math.floor(random(0, choices.length))]!;
export const colour = (red: number, green: number, blue: number, light = 1) =>
  `rgb(${Math.round(red * light)} ${Math.round(green * light)} ${Math.round(blue * light)})`;

export function disc(pen: Pen, x: number, y: number, radius: number) {
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fill();
}

/** Somebody who stands or walks, in a square of this size. */
export function man(pen: Pen, x: number, y: number, size: number, walks: boolean) {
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
export function shine(pen: Pen, colours: readonly [string, string], glow: number, draw: () => void) {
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
