import {
  bearing,
  distance,
  distancesAlong,
  nearestOnLine,
  type Point,
  pointAt,
  turn,
} from "../../src/platform/map/engine/geometry.ts";

export type Bend = { readonly at: number; readonly angle: number };

/** Whoever goes straight on at a bend is lost if, so many metres later, the line lies so far away. */
const missed = { after: 30, away: 12 };

/** A line that somebody walks, by its metres. */
export class Track {
  readonly along: readonly number[];
  readonly length: number;

  constructor(readonly points: readonly Point[]) {
    this.along = distancesAlong(points);
    this.length = this.along.at(-1)!;
  }

  at = (metres: number) => pointAt(this.points, this.along, metres);
  heading = (from: number, to: number) => bearing(this.at(from), this.at(to));
  nearest = (point: Point) => nearestOnLine(point, this.points, this.along);

  /** How much one turns around a place; the corner itself is left out. */
  turnAt(metres: number, reach = 15, gap = 3) {
    const [a, b, c, d] = [-reach, -gap, gap, reach].map((off) => this.at(metres + off)) as [Point, Point, Point, Point];
    return distance(a, b) < 3 || distance(c, d) < 3 ? 0 : turn(bearing(a, b), bearing(c, d));
  }

  /** The places where one turns most, 12 m apart. */
  bends(least: number, reach = 15): Bend[] {
    const all: Bend[] = [];
    for (let at = 8; at < this.length - 8; at++) {
      const angle = this.turnAt(at, reach);
      if (Math.abs(angle) >= least) all.push({ at, angle });
    }
    const found: Bend[] = [];
    for (const bend of all.sort((a, b) => Math.abs(b.angle) - Math.abs(a.angle))) {
      if (!found.some(({ at }) => Math.abs(at - bend.at) < 12)) found.push(bend);
    }
    return found.sort((a, b) => a.at - b.at);
  }

  /** The bends where whoever isn't told is lost: a step aside, as from a crossing to the pavement, is none. */
  turns(least: number) {
    return this.bends(least).filter(({ at }) => {
      const [from, here] = [this.at(at - 12), this.at(at - 3)];
      const far = (missed.after + 3) / (distance(from, here) || 1);
      const astray: Point = [here[0] + (here[0] - from[0]) * far, here[1] + (here[1] - from[1]) * far];
      return this.nearest(astray).distance > missed.away;
    });
  }
}
