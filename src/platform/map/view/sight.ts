import type { Point } from "../engine/geometry.ts";
import { clamp } from "../../numbers/clamp.ts";

/** What a view shows: its middle, how many metres a pixel stands for, and how many degrees the map is turned. */
export type Sight = { centre: Point; scale: number; turn: number };

const least = 0.15;
const most = 20;
const metresAtZoom0 = 156_543;

/** Zoom levels as maps on the web count them: 16 shows a few streets. */
export const scaleOf = (zoom: number, latitude: number): number =>
  clamp((metresAtZoom0 * Math.cos((latitude * Math.PI) / 180)) / 2 ** zoom, least, most);

export const zoomOf = (scale: number, latitude: number): number =>
  Math.log2((metresAtZoom0 * Math.cos((latitude * Math.PI) / 180)) / scale);

/** Pixels right of and below the middle of the view. */
export function toScreen({ centre, scale, turn }: Sight, [x, y]: Point): Point {
  const angle = (turn * Math.PI) / 180;
  const [east, north] = [(x - centre[0]) / scale, (y - centre[1]) / scale];
  return [east * Math.cos(angle) - north * Math.sin(angle), -east * Math.sin(angle) - north * Math.cos(angle)];
}

export function toMap({ centre, scale, turn }: Sight, [x, y]: Point): Point {
  const angle = (turn * Math.PI) / 180;
  return [
    centre[0] + (x * Math.cos(angle) - y * Math.sin(angle)) * scale,
    centre[1] - (x * Math.sin(angle) + y * Math.cos(angle)) * scale,
  ];
}

/** What lay under `before` comes to lie under `after`, the map zoomed and turned around it. */
export function moved(sight: Sight, before: Point, after: Point, zoomed = 1, turned = 0): Sight {
  const held = toMap(sight, before);
  const scale = clamp(sight.scale / zoomed, least, most);
  const next = { ...sight, scale, turn: sight.turn + turned };
  const [x, y] = toMap(next, after);
  return { ...next, centre: [next.centre[0] + held[0] - x, next.centre[1] + held[1] - y] };
}
