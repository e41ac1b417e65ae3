import { bearing, distance, type Point, pointAt } from "../engine/geometry.ts";
import { type MapScene, roadways, type Shape } from "./map-scene.ts";
import type { MapStyle } from "./map-style.ts";
import type { Sight } from "./sight.ts";

/** A cleared canvas of that size whose unit is a metre, north up, the sight's middle at its centre. */
export function prepare(canvas: HTMLCanvasElement, width: number, height: number, { centre, scale, turn }: Sight) {
  const ratio = devicePixelRatio;
  const pen = canvas.getContext("2d")!;
  [canvas.width, canvas.height] = [Math.round(width * ratio), Math.round(height * ratio)];
  [canvas.style.width, canvas.style.height] = [`${width}px`, `${height}px`];
  pen.translate(canvas.width / 2, canvas.height / 2);
  pen.rotate((-turn * Math.PI) / 180);
  pen.scale(ratio / scale, ratio / scale);
  pen.translate(-centre[0], centre[1]);
  pen.lineCap = "round";
  pen.lineJoin = "round";
  pen.textAlign = "center";
  pen.textBaseline = "middle";
  return pen;
}

/** Draws streets, water, houses and names as far as `reach` metres from the middle. */
export function paintGround(
  pen: CanvasRenderingContext2D,
  scene: MapScene,
  style: MapStyle,
  sight: Sight,
  reach: number,
) {
  const { centre, scale } = sight;
  const isSeen = ({ box }: Shape<unknown>): boolean =>
    box[0] < centre[0] + reach &&
    box[2] > centre[0] - reach &&
    box[1] < centre[1] + reach &&
    box[3] > centre[1] - reach;
  for (const { kind, path } of scene.areas.filter(isSeen)) {
    pen.fillStyle = style.areas[kind];
    pen.fill(path);
  }
  const lines = scene.lines.filter(isSeen);
  for (const edge of [1.6 * scale, 0]) {
    for (const { kind, width, path } of lines) {
      if (!roadways.has(kind)) continue;
      pen.strokeStyle = edge > 0 ? style.edge : width >= 14 ? style.mainStreet : style.street;
      pen.lineWidth = Math.max((kind === "lane" ? 0.8 : 1.6) * scale, width * 0.8) + edge;
      pen.stroke(path);
    }
  }
  if (scale < 3) {
    pen.lineCap = "butt";
    for (const { kind, path } of lines) {
      if (roadways.has(kind) || kind === "rail") continue;
      const [isFootway, isCrossing] = [kind === "footway", kind === "crossing"];
      pen.strokeStyle = isFootway || isCrossing ? style.path : style.stairs;
      pen.lineWidth = isCrossing ? Math.max(3, 4 * scale) : (isFootway ? 1.3 : 2.6) * scale;
      pen.setLineDash(isFootway ? [5 * scale, 4 * scale] : isCrossing ? [0.6, 0.8] : []);
      pen.stroke(path);
    }
    pen.setLineDash([]);
  }
  if (style.transit !== "transparent") {
    pen.strokeStyle = style.transit;
    pen.lineWidth = 3 * scale;
    pen.globalAlpha = 0.5;
    for (const path of scene.transit) pen.stroke(path);
    pen.globalAlpha = 1;
  }
  paintNames(pen, scene, style, sight, reach);
}

function paintNames(pen: CanvasRenderingContext2D, scene: MapScene, style: MapStyle, sight: Sight, reach: number) {
  const { centre, scale, turn } = sight;
  const taken: Point[] = [];
  /** Writes a name unless it would lie on another. */
  const write = (text: string, at: Point, angle: number, size: number, colour: string): boolean => {
    if (distance(at, centre) > reach) return false;
    const letters = Array.from(text, (_, i): Point => {
      const off = (i + 0.5 - text.length / 2) * size * scale;
      return [at[0] + off * Math.cos(angle), at[1] - off * Math.sin(angle)];
    });
    if (letters.some((letter) => taken.some((other) => distance(letter, other) < 1.5 * size * scale))) return false;
    taken.push(...letters);
    pen.save();
    pen.translate(at[0], -at[1]);
    pen.rotate(angle);
    pen.scale(scale, scale);
    pen.font = `${size}px "Noto Sans CJK SC", "PingFang SC", sans-serif`;
    pen.strokeStyle = style.halo;
    pen.fillStyle = colour;
    pen.lineWidth = 3;
    pen.strokeText(text, 0, 0);
    pen.fillText(text, 0, 0);
    pen.restore();
    return true;
  };
  for (const { name, points, along } of scene.streets) {
    const half = name.length * 6.5 * scale;
    for (let at = half + 20; at < along.at(-1)! - half; at += 60 * scale) {
      const [from, to] = [pointAt(points, along, at - half), pointAt(points, along, at + half)];
      if (distance(from, to) < half * 1.95) continue;
      // Names read from left to right, however the map is turned.
      const across = (bearing(from, to) - turn + 720) % 360;
      const angle = ((bearing(from, to) - 90 + (across > 180 ? 180 : 0)) * Math.PI) / 180;
      if (write(name, pointAt(points, along, at), angle, 12, style.text)) at += 320 * scale;
    }
  }
  if (scale > 1.5) return;
  const upright = (turn * Math.PI) / 180;
  const below: Point = [12 * scale * Math.sin(upright), -12 * scale * Math.cos(upright)];
  for (const { name, at } of scene.places) write(name, [at[0] + below[0], at[1] + below[1]], upright, 11, style.place);
}
