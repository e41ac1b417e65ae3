import {
  bearing,
  distance,
  distancesAlong,
  nearestOnLine,
  nearestOnPiece,
  type Point,
  pointAt,
  turn,
} from "../../src/platform/map/engine/geometry.ts";

export type Bend = { readonly at: number; readonly angle: number };

/**
 * Metres on both sides of a bend, and how far the line strays there from a straight one if somebody really turns: less where it
 * goes on elsewhere than where it comes back to its direction.
 */
const turned = { reach: 30, away: 7, awayAndBack: 12, elsewhere: 45 };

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

  /** The bends where the line goes elsewhere: a step aside, as from a pavement to its crossing, is none. */
  turns(least: number) {
    return this.bends(least).filter(({ at }) => {
      const [from, to] = [this.at(at - turned.reach), this.at(at + turned.reach)];
      const strays = [-20, -10, -5, 0, 5, 10, 20].map((off) => nearestOnPiece(this.at(at + off), from, to).distance);
      const goesElsewhere = Math.abs(this.turnAt(at, turned.reach, 15)) >= turned.elsewhere;
      return Math.max(...strays) > (goesElsewhere ? turned.away : turned.awayAndBack);
    });
  }
}
