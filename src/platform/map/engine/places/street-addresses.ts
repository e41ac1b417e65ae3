import type Flatbush from "flatbush";
import { indexOf } from "../box-index.ts";
import {
  boxOf,
  distance,
  insidePolygon,
  isWithin,
  type LatLng,
  nearestOnPiece,
  type Point,
  type Projection,
} from "../geometry.ts";
import { type MapArea, type MapFile, type MapLine, unpackArea } from "../map-file.ts";
import { compassWord } from "../compass-words.ts";

export type RoadCrossing = LatLng & {
  distance: number;
  /** Where one stands, seen from the crossing. */
  direction: string;
  firstName: string;
  secondName: string;
};

/** The address parts of a location, as the map SDK names them; what isn't known is left out. */
export type Address = {
  address: string;
  city?: string;
  citycode?: string;
  district?: string;
  township?: string;
  neighborhood?: string;
  building?: string;
  street?: string;
  poiName?: string;
  roadinters: RoadCrossing[];
};

const streetReach = 120;
const numberReach = 90;
const placeReach = 100;
const crossingReach = 500;

/** Knows the address of a point. */
export class StreetAddresses {
  private readonly pieces: { name: string; a: Point; b: Point }[];
  private readonly pieceIndex: Flatbush;
  private readonly areas: MapArea[];
  private readonly areaIndex: Flatbush;
  private readonly numbers: { street: string; number: string; at: Point }[];
  private readonly crossings: { names: [string, string]; at: Point }[] = [];

  constructor(
    private readonly file: MapFile,
    lines: readonly MapLine[],
    private readonly projection: Projection,
  ) {
    const isStreet = ({ kind, name, level }: MapLine): boolean =>
      name !== "" && level === 0 && ["street", "road", "lane", "footway"].includes(kind);
    this.pieces = lines
      .filter(isStreet)
      .flatMap(({ name, points }) => points.slice(1).map((b, i) => ({ name, a: points[i]!, b })));
    this.pieceIndex = indexOf(this.pieces.map(({ a, b }) => boxOf([a, b])));
    this.areas = file.areas.map((area) => unpackArea(file, area)).filter(({ name }) => name);
    this.areaIndex = indexOf(this.areas.map(({ points }) => boxOf(points)));
    this.numbers = file.addresses.map(([street, number, x, y]) => {
      return { street: file.names[street]!, number, at: [x / 10, y / 10] };
    });
    this.findCrossings(lines);
  }

  /** Where the ends of differently named streets meet. */
  private findCrossings(lines: readonly MapLine[]): void {
    const ends = new Map<string, { at: Point; names: Set<string> }>();
    for (const { kind, name, points } of lines) {
      if (!name || (kind !== "street" && kind !== "road")) continue;
      for (const at of [points[0]!, points.at(-1)!]) {
        const here = ends.get(at.join()) ?? { at, names: new Set() };
        here.names.add(name);
        ends.set(at.join(), here);
      }
    }
    for (const { at, names } of ends.values()) {
      const [first, ...others] = names;
      for (const second of others) this.crossings.push({ at, names: [first!, second] });
    }
  }

  /** None outside the map. */
  at(place: LatLng): Address | undefined {
    const here = this.projection.toPoint(place);
    if (!isWithin(this.file.bounds, here)) return undefined;
    const { city, citycode, district, township } = this.file.area;
    const street = this.streetAt(here);
    const number = street && this.numberAt(here, street);
    const around = this.areasAt(here);
    const neighborhood = around.find(({ kind }) => kind !== "building" && kind !== "water")?.name;
    const building = around.find(({ kind }) => kind === "building")?.name;
    const poiName = this.nearestPlace(here);
    const finest = street ? street + (number ?? "") : (neighborhood ?? poiName ?? "");
    const known = { city, citycode, district, township, neighborhood, building, street, poiName };
    return {
      address: finest && city + district + finest,
      ...Object.fromEntries(Object.entries(known).filter(([, value]) => value)),
      roadinters: this.crossingsNear(here),
    };
  }

  private streetAt(here: Point): string | undefined {
    let best: string | undefined;
    let least = streetReach;
    for (const found of this.pieceIndex.neighbors(here[0], here[1], 12, streetReach)) {
      const piece = this.pieces[found];
      const away = piece ? nearestOnPiece(here, piece.a, piece.b).distance : Infinity;
      if (away >= least) continue;
      best = piece!.name;
      least = away;
    }
    return best;
  }

  private numberAt(here: Point, street: string): string | undefined {
    return nearest(
      this.numbers.filter((entry) => entry.street === street),
      here,
      numberReach,
    )?.number;
  }

  /** The smallest first. */
  private areasAt([x, y]: Point): MapArea[] {
    const size = ({ points }: MapArea): number => {
      const [west, south, east, north] = boxOf(points);
      return (east - west) * (north - south);
    };
    return this.areaIndex
      .search(x, y, x, y)
      .flatMap((i) => this.areas[i] ?? [])
      .filter(({ points }) => insidePolygon([x, y], points))
      .sort((a, b) => size(a) - size(b));
  }

  private nearestPlace(here: Point): string | undefined {
    const places = this.file.places.map(([name, , x, y]) => ({ name, at: [x / 10, y / 10] as Point }));
    return nearest(places, here, placeReach)?.name;
  }

  /** A junction of wide roads has many points; the nearest of them stands for it. */
  private crossingsNear(here: Point): RoadCrossing[] {
    const seen = new Set<string>();
    return this.crossings
      .map((crossing) => ({ ...crossing, away: distance(here, crossing.at) }))
      .filter(({ away }) => away < crossingReach)
      .sort((a, b) => a.away - b.away)
      .filter(({ names }) => !seen.has(names.toSorted().join()) && seen.add(names.toSorted().join()))
      .slice(0, 3)
      .map(({ at, names: [firstName, secondName], away }) => ({
        distance: Math.round(away),
        direction: compassWord(at, here),
        firstName,
        secondName,
        ...this.projection.toLatLng(at),
      }));
  }
}

function nearest<T extends { at: Point }>(list: readonly T[], here: Point, reach: number): T | undefined {
  let best: T | undefined;
  let least = reach;
  for (const entry of list) {
    const away = distance(here, entry.at);
    if (away >= least) continue;
    best = entry;
    least = away;
  }
  return best;
}
