import { bearing, distancesAlong, type LatLng, type Point, pointAt, Projection } from "../engine/geometry.ts";
import type { TransitCourse } from "../engine/transit.ts";

/** Seconds. */
const [atStop, atLight] = [20, 15];
/** Kilometres an hour. */
const speeds = { road: 36, underground: 60 };

/** From one second to the next halt it moves evenly. */
type Halt = { readonly metres: number; readonly arrives: number; readonly leaves: number; readonly stop?: Stop };
type Stop = TransitCourse["stops"][number];

/**
 * A bus or a train on its way along its line. It halts at every stop and at red lights, counts in real time and needs no
 * timer: whoever looks finds it where it has got to by then.
 */
export class Vehicle {
  readonly line: string;
  readonly isUnderground: boolean;
  private readonly projection: Projection;
  private readonly path: readonly Point[];
  private readonly along: readonly number[];
  private readonly halts: readonly Halt[];
  /** Metres a second, between halts. */
  private readonly pace: number;
  private readonly start = Date.now();

  /** It sets out so that it reaches a stop, counted from 0, after so many seconds. */
  constructor({ name, isUnderground, path, stops, lights }: TransitCourse, firstStop: number, wait: number) {
    [this.line, this.isUnderground] = [name, isUnderground];
    this.projection = new Projection(path[0]!);
    this.path = path.map((at) => this.projection.toPoint(at));
    this.along = distancesAlong(this.path);
    this.pace = (isUnderground ? speeds.underground : speeds.road) / 3.6;
    const first = stops[firstStop]!.metres;
    const ahead: { metres: number; stop?: Stop }[] = [
      ...stops.slice(firstStop).map((stop) => ({ metres: stop.metres, stop })),
      // Every other light is red.
      ...lights.filter((metres, i) => metres > first && i % 2 === 0).map((metres) => ({ metres })),
    ];
    let [time, metres] = [wait, first];
    this.halts = ahead
      .sort((a, b) => a.metres - b.metres)
      .map((halt) => {
        const arrives = time + (halt.metres - metres) / this.pace;
        [time, metres] = [arrives + (halt.stop === undefined ? atLight : atStop), halt.metres];
        return { ...halt, arrives, leaves: time };
      });
  }

  get position(): LatLng {
    return this.projection.toLatLng(pointAt(this.path, this.along, this.metres()));
  }

  get heading() {
    const metres = Math.min(this.metres(), this.along.at(-1)! - 2);
    return bearing(pointAt(this.path, this.along, metres), pointAt(this.path, this.along, metres + 2));
  }

  /** Metres a second. */
  get speed() {
    return this.halt() ? 0 : this.pace;
  }

  /** Where its doors are open. At the last stop they stay so. */
  get openAt() {
    return this.halt()?.stop;
  }

  get nextStop() {
    const now = this.seconds();
    return this.halts.find(({ stop, arrives }) => stop !== undefined && arrives > now)?.stop;
  }

  private seconds() {
    return (Date.now() - this.start) / 1000;
  }

  private halt() {
    const now = this.seconds();
    const last = this.halts.at(-1)!;
    return now >= last.arrives ? last : this.halts.find(({ arrives, leaves }) => now >= arrives && now < leaves);
  }

  private metres() {
    const now = this.seconds();
    const next = this.halts.find(({ leaves }) => leaves > now) ?? this.halts.at(-1)!;
    return next.metres - Math.max(0, next.arrives - now) * this.pace;
  }
}
