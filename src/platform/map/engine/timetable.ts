import type { TransitCourse } from "./transit.ts";

/** Seconds. */
const [atStop, atLight] = [20, 15];
/** Kilometres an hour. */
const speeds = { road: 36, underground: 60 };

type Stop = TransitCourse["stops"][number];
/** From one halt to the next a vehicle moves evenly; the seconds count from its first stop. */
export type Halt = {
  readonly metres: number;
  readonly arrives: number;
  readonly leaves: number;
  /** None at a red light. */
  readonly stop?: Stop;
};

/** Metres a second, between halts. */
export const paceOf = ({ isUnderground }: Pick<TransitCourse, "isUnderground">): number =>
  (isUnderground ? speeds.underground : speeds.road) / 3.6;

/** Where a bus or a train halts on its way, and when: at every stop, and at every other light. */
export function timetable(course: Pick<TransitCourse, "isUnderground" | "stops" | "lights">): Halt[] {
  const pace = paceOf(course);
  const first = course.stops[0]!.metres;
  const ahead: { metres: number; stop?: Stop }[] = [
    ...course.stops.map((stop) => ({ metres: stop.metres, stop })),
    ...course.lights.filter((metres, i) => metres > first && i % 2 === 0).map((metres) => ({ metres })),
  ];
  let time = 0;
  let metres = first;
  return ahead
    .sort((a, b) => a.metres - b.metres)
    .map((halt) => {
      const arrives = time + (halt.metres - metres) / pace;
      time = arrives + (halt.stop ? atStop : atLight);
      metres = halt.metres;
      return { ...halt, arrives, leaves: time };
    });
}
