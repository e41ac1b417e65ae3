/*
 * Turns an unpacked map file into what views paint: paths with their boxes, joined streets, place
 * names and transit lines. `sceneOf` does this work once and fixes the painting order by sorting,
 * so a view can paint the lists from front to back of the array. `emptyScene` gives the same form
 * with nothing in it but a projection around a point.
 */
import { type Box, boxOf, distancesAlong, type LatLng, type Point, Projection } from "../engine/geometry.ts";
import {
  type AreaKind,
  type LineKind,
  type MapFile,
  type MapLine,
  unpackArea,
  unpackLine,
  unpackPoints,
} from "../engine/map-file.ts";

/**
 * The path has y negated for the canvas, while the box keeps the map's own y, to the north.
 */
export type Shape<Kind> = { path: Path2D; box: Box; kind: Kind; width: number };
export const roadways: ReadonlySet<LineKind> = new Set(["street", "road", "lane"]);

/** What is drawn of a map, made ready once for all its views. One unit is a metre, north is up. */
export type MapScene = {
  projection: Projection;
  licence: string;
  areas: Shape<AreaKind>[];
  lines: Shape<LineKind>[];
  /** Long lines, so that a street's name finds room. */
  streets: { name: string; points: Point[]; along: number[] }[];
  places: { name: string; at: Point }[];
  transit: Path2D[];
};

export function pathOf(points: readonly Point[]): Path2D {
  const path = new Path2D();
  points.forEach(([x, y], i) => (i === 0 ? path.moveTo(x, -y) : path.lineTo(x, -y)));
  return path;
}

/**
 * Areas bring no width and get 0.
 */
const shapeOf = <Kind>({ points, kind, width = 0 }: { points: Point[]; kind: Kind; width?: number }): Shape<Kind> => ({
  path: pathOf(points),
  box: boxOf(points),
  kind,
  width,
});

/**
 * Areas are sorted by `layer` and lines from narrow to wide, since what comes later covers what
 * came before. Places are stored in tenths of a metre: 1234 becomes 123.4.
 */
export function sceneOf(file: MapFile): MapScene {
  const lines = file.lines.map((line) => unpackLine(file, line));
  const areas = file.areas.map((area) => shapeOf(unpackArea(file, area)));
  return {
    projection: new Projection(file.origin),
    licence: file.licence,
    areas: areas.sort((a, b) => layer(a.kind) - layer(b.kind)),
    lines: lines.map(shapeOf).sort((a, b) => a.width - b.width),
    streets: joinStreets(lines.filter(({ kind, name }) => roadways.has(kind) && name)),
    places: file.places.map(([name, , x, y]) => ({ name, at: [x / 10, y / 10] })),
    transit: file.transit.map(({ path }) => pathOf(unpackPoints(path))),
  };
}

/** Grounds lie under what stands on them. */
const layer = (kind: AreaKind): number => (kind === "estate" || kind === "campus" ? 0 : kind === "building" ? 2 : 1);

/** Where there is no map, ways and markers are drawn all the same. */
export const emptyScene = (at: LatLng): MapScene => ({
  projection: new Projection(at),
  licence: "",
  areas: [],
  lines: [],
  streets: [],
  places: [],
  transit: [],
});

type Named = Pick<MapLine, "name" | "points">;

function joinStreets(lines: readonly Named[]): MapScene["streets"] {
  // The key is the name and an end point's coordinates, so streets of different names never join
  // at a corner.
  const open = new Map<string, Named>();
  const all = new Set<Named>();
  for (const { name, points } of lines) {
    let joined = { name, points: [...points] };
    // The piece's start is tried first, then its end, so one piece can link two lines into one.
    for (const backwards of [false, true]) {
      const end = backwards ? joined.points.at(-1)! : joined.points[0]!;
      const other = open.get(name + end.join());
      if (!other || other === joined) continue;
      for (const at of [other.points[0]!, other.points.at(-1)!]) open.delete(name + at.join());
      all.delete(other);
      const meets = other.points.at(-1)!.join() === end.join();
      // `toReversed` copies, so the line found isn't changed while it is read.
      const first = meets ? other.points : other.points.toReversed();
      joined = { name, points: [...first, ...(backwards ? joined.points.toReversed() : joined.points).slice(1)] };
    }
    all.add(joined);
    for (const at of [joined.points[0]!, joined.points.at(-1)!]) open.set(name + at.join(), joined);
  }
  return [...all].map(({ name, points }) => ({ name, points, along: distancesAlong(points) }));
}
