import type { Box } from "./boxes.ts";
import { turnBox } from "./upright-picture.ts";
import { colour, disc, type Pen, type Random } from "./test-pen.ts";

const copyOf = ({ canvas }: Pen) => {
  const copy = new OffscreenCanvas(canvas.width, canvas.height);
  copy.getContext("2d")!.drawImage(canvas, 0, 0);
  return copy;
};

/** The road mirrors what shines, the air is grey, streaks fall, and drops lie on the lens. */
export function rain(pen: Pen, random: Random, light: number) {
  const { width, height } = pen.canvas;
  const road = height * 0.65;
  const dry = copyOf(pen);
  pen.save();
  pen.globalAlpha = random(0.25, 0.55);
  pen.filter = `blur(${random(3, 12)}px)`;
  pen.translate(0, road * 2);
  pen.scale(1, -1);
  pen.drawImage(dry, 0, road * 2 - height, width, height - road, 0, road * 2 - height, width, height - road);
  pen.restore();

  pen.save();
  pen.globalAlpha = random(0.1, 0.35);
  pen.fillStyle = colour(170, 176, 184, light);
  pen.fillRect(0, 0, width, height);
  pen.globalAlpha = random(0.15, 0.4);
  pen.strokeStyle = colour(215, 220, 226, light);
  const slant = random(-12, 12);
  for (let streak = random(150, 700); streak > 0; streak--) {
    const [x, y, length] = [random(0, width), random(0, height), random(15, 70)];
    pen.lineWidth = random(0.5, 2.5);
    pen.beginPath();
    pen.moveTo(x, y);
    pen.lineTo(x + slant, y + length);
    pen.stroke();
  }
  pen.restore();

  const wet = copyOf(pen);
  for (let drop = random(2, 14); drop > 0; drop--) {
    const [x, y, radius] = [random(0, width), random(0, height), random(12, 70)];
    pen.save();
    pen.beginPath();
    pen.arc(x, y, radius, 0, 2 * Math.PI);
    pen.clip();
    pen.filter = `blur(${radius / 5}px)`;
    pen.drawImage(wet, random(-1, 1) * radius, random(-1, 1) * radius);
    pen.restore();
  }
}

/** A pole, a cable or leaves before a lamp: from a fifth to half of it. */
export function hide(pen: Pen, random: Random, lamp: Box, light: number) {
  const size = Math.max(lamp.width, lamp.height);
  if (random(0, 1) < 0.5) {
    const wide = size * random(0.2, 0.5);
    const tone = random(25, 150);
    pen.fillStyle = colour(tone, tone, tone + 4, light);
    pen.fillRect(lamp.x + random(0, lamp.width - wide), 0, wide, 1400);
    return;
  }
  const side = random(0, 1) < 0.5 ? 0 : 1;
  for (let leaf = 0; leaf < 90; leaf++) {
    pen.fillStyle = colour(random(30, 95), random(85, 150), random(20, 60), light);
    const away = random(-0.35, 2.5) * size;
    disc(
      pen,
      side === 0 ? lamp.x - away : lamp.x + lamp.width + away,
      lamp.y + random(-1.5, 2) * size,
      size * random(0.06, 0.2),
    );
  }
}

/** As from a phone that is held so many degrees aslant. What lay at a place is where the answer says. */
export function tilt(pen: Pen, degrees: number): (box: Box) => Box {
  const { width, height } = pen.canvas;
  const straight = copyOf(pen);
  const turn = (degrees * Math.PI) / 180;
  pen.save();
  // What comes into view at the corners. Lamps that are seen twice would count as false ones.
  pen.filter = "blur(60px)";
  pen.drawImage(straight, 0, 0);
  pen.filter = "none";
  pen.translate(width / 2, height / 2);
  pen.rotate(turn);
  pen.translate(-width / 2, -height / 2);
  pen.drawImage(straight, 0, 0);
  pen.restore();
  return (box) => turnBox(box, degrees, { width, height });
}
