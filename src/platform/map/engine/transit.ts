import {
  haversine,
  distancesAlong,
  type LatLng,
  nearestOnLine,
  nearestOnPiece,
  type Point,
  type Projection,
} from "./geometry.ts";
import { type MapFile, type TransitLine, unpackPoints } from "./map-file.ts";

export type LineStop = LatLng & { id: string; name: string };

/** One direction of a line, with its own poles in their order. */
export type TransitDirection = {
  name: string;
  endStop: string;
  stations: LineStop[];
  /** First and last departure, as "06:00"; none where nobody knows. */
  startTime?: string;
  endTime?: string;
};

/** A pole or a platform, and the lines that stop there. */
export type TransitStation = LineStop & { lines: string[] };

/** The road that a line takes, and where it halts: metres along it. */
export type TransitCourse = {
  name: string;
  isUnderground: boolean;
  path: LatLng[];
  stops: (LatLng & { name: string; metres: number })[];
  lights: number[];
};

/** Poles with the same name and less than this between them are one. */
const samePole = 10;
/** A light this near to a line's road stops it; lights with less than a crossing between them are one. */
const light = { aside: 12, crossing: 50 };

const plain = (text: string): string => text.replace(/\s|[(（].*$/gu, "");

/** Buses and metros: their lines, their stops and the roads they take. */
export class Transit {
  /** Each direction of a line is one of its own. */
  readonly lines: readonly TransitLine[];
  /** Each pole once, whichever lines stop there. */
  private readonly poles: TransitStation[] = [];
  private readonly stopsOf = new Map<TransitLine, LineStop[]>();

  constructor(
    private readonly file: Pick<MapFile, "transit" | "lights">,
    private readonly projection: Projection,
  ) {
    this.lines = file.transit;
    const named = new Map<string, TransitStation[]>();
    for (const line of this.lines) {
      const stops = line.stops.map(([name, x, y], i): LineStop => {
        const at = projection.toLatLng([x / 10, y / 10]);
        // A metro's platform may lie below the pole of a bus that stops there: it has doors, and that has none.
        const kindAndName = `${line.kind} ${name}`;
        const namesakes = named.get(kindAndName) ?? [];
        named.set(kindAndName, namesakes);
        let pole = namesakes.find((other) => haversine(other, at) < samePole);
        if (!pole) {
          pole = { id: `${line.name}#${i + 1}`, name, ...at, lines: [] };
          namesakes.push(pole);
          this.poles.push(pole);
        }
        if (!pole.lines.includes(line.name)) pole.lines.push(line.name);
        return { id: pole.id, name, latitude: pole.latitude, longitude: pole.longitude };
      });
      this.stopsOf.set(line, stops);
    }
  }

  /** By its name as the map or a bus shows it; a name without ends means the first direction. */
  direction(name: string): TransitDirection | undefined {
    const line = this.lineNamed(name);
    if (!line) return undefined;
    const stations = this.stopsOf.get(line)!;
    const [, startTime, endTime] = line.hours?.match(/^(\d\d:\d\d)-(\d\d:\d\d)$/) ?? [];
    const hours = startTime && endTime ? { startTime, endTime } : {};
    return { name: line.name, endStop: stations.at(-1)!.name, stations, ...hours };
  }

  /** The stops of that name, or, without one, all; those near a place come first. */
  stations(name: string, near?: LatLng): TransitStation[] {
    const wanted = plain(name);
    const found = this.poles.filter((pole) => plain(pole.name).includes(wanted));
    return near ? found.sort((a, b) => haversine(a, near) - haversine(b, near)) : found;
  }

  /** A name without ends means the direction whose next bus comes to the pole nearest to a place. */
  course(name: string, near?: LatLng): TransitCourse | undefined {
    const line = this.lineNamed(name, near);
    if (!line) return undefined;
    const path = unpackPoints(line.path);
    const along = distancesAlong(path);
    let last = 0;
    // A line may come back on the other side of its road: each stop lies after the one before.
    const stops = this.stopsOf.get(line)!.map(({ name: stop, latitude, longitude }) => {
      const near = nearestOnLine(this.projection.toPoint({ latitude, longitude }), path, along, { from: last });
      last = Math.max(last, near.along);
      return { name: stop, metres: last, latitude, longitude };
    });
    const isUnderground = line.kind === "subway";
    return {
      name: line.name,
      isUnderground,
      path: path.map((at) => this.projection.toLatLng(at)),
      stops,
      lights: isUnderground ? [] : this.lightsOn(path, along),
    };
  }

  private lightsOn(path: readonly Point[], along: readonly number[]): number[] {
    const lights = unpackPoints(this.file.lights);
    // Piece by piece: a line that comes back meets them twice.
    const met = path.slice(1).flatMap((end, i) =>
      lights.flatMap((at) => {
        const near = nearestOnPiece(at, path[i]!, end);
        return near.distance < light.aside ? [along[i]! + near.share * (along[i + 1]! - along[i]!)] : [];
      }),
    );
    met.sort((a, b) => a - b);
    return met.filter((metres, i) => i === 0 || metres - met[i - 1]! > light.crossing);
  }

  private lineNamed(name: string, near?: LatLng): TransitLine | undefined {
    const exact = this.lines.find((line) => line.name === name);
    const directions = exact ? [exact] : this.lines.filter((line) => plain(line.name) === plain(name));
    if (!near || directions.length < 2) return directions[0];
    const away = directions.map((line) => {
      return Math.min(
        ...this.stopsOf
          .get(line)!
          .slice(0, -1)
          .map((stop) => haversine(stop, near)),
      );
    });
    return directions[away.indexOf(Math.min(...away))];
  }
}
