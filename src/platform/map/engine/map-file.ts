import type { Point } from "./geometry.ts";

/**
 * What a line of the map is. People walk on all but the last two; `street` is for cars as well, `lane` is a driveway
 * or an alley.
 */
export const lineKinds = [
  "footway",
  "crossing",
  "footbridge",
  "underpass",
  "steps",
  "escalator",
  "elevator",
  "street",
  "lane",
  "road",
  "rail",
] as const;
export type LineKind = (typeof lineKinds)[number];

export const areaKinds = ["building", "water", "green", "sand", "plaza", "campus", "estate"] as const;
export type AreaKind = (typeof areaKinds)[number];

/** The map as it is stored: texts once, coordinates in decimetres east and north of the origin, each from the last. */
export type MapFile = {
  licence: string;
  area: { city: string; citycode: string; district: string; township: string };
  /** In the map SDK's coordinates (GCJ-02), like everything here. */
  origin: { latitude: number; longitude: number };
  /** West, south, east, north in metres from the origin. */
  bounds: [number, number, number, number];
  names: string[];
  /** Kind, name, width in metres, cost per metre in tenths, level (0 is the ground), then the points. */
  lines: number[][];
  areas: number[][];
  /** Traffic lights. */
  lights: number[];
  places: PlaceRecord[];
  /** The street as a number of its name, the house number, and where it is. */
  addresses: [street: number, number: string, x: number, y: number][];
  transit: TransitLine[];
};

/** Name, type code, position in decimetres, and what else is known. */
export type PlaceRecord = [name: string, type: string, x: number, y: number, more?: PlaceDetails];
/** An entrance, a gate, a car park, a building. */
export type PlacePart = [name: string, kind: string, x: number, y: number];
export type PlaceDetails = { address?: string; tel?: string; hours?: string; parts?: PlacePart[] };

/** One direction of a line: its own stops in their order, and the line that it runs, as packed points. */
export type TransitLine = {
  name: string;
  kind: string;
  /** First and last departure, "06:00-22:30". */
  hours?: string;
  stops: [name: string, x: number, y: number][];
  path: number[];
};

export type MapLine = { kind: LineKind; name: string; width: number; cost: number; level: number; points: Point[] };
export type MapArea = { kind: AreaKind; name: string; points: Point[] };

export const toDecimetres = ([x, y]: Point): [number, number] => [Math.round(x * 10), Math.round(y * 10)];

export function packPoints(points: readonly Point[]): number[] {
  const packed: number[] = [];
  let [lastX, lastY] = [0, 0];
  for (const [x, y] of points) {
    const [nextX, nextY] = [Math.round(x * 10), Math.round(y * 10)];
    if (packed.length > 0 && nextX === lastX && nextY === lastY) continue;
    packed.push(nextX - lastX, nextY - lastY);
    [lastX, lastY] = [nextX, nextY];
  }
  return packed;
}

export function unpackPoints(packed: readonly number[], from = 0): Point[] {
  const points: Point[] = [];
  let [x, y] = [0, 0];
  for (let i = from; i + 1 < packed.length; i += 2) {
    x += packed[i]!;
    y += packed[i + 1]!;
    points.push([x / 10, y / 10]);
  }
  return points;
}

export const unpackLine = (file: MapFile, line: readonly number[]): MapLine => ({
  kind: lineKinds[line[0]!]!,
  name: file.names[line[1]!]!,
  width: line[2]!,
  cost: line[3]! / 10,
  level: line[4]!,
  points: unpackPoints(line, 5),
});

export const unpackArea = (file: MapFile, area: readonly number[]): MapArea => ({
  kind: areaKinds[area[0]!]!,
  name: file.names[area[1]!]!,
  points: unpackPoints(area, 2),
});
