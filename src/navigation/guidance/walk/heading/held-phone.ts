import { normalizeAngle } from "../../../../positioning/distance-and-bearing.ts";

/** Degrees: a hand sways by less. */
const swaying = 30;
/** In milliseconds: positions show later than the compass where somebody goes after a turn. */
const courseIsLate = 3000;
/** The courses of so many positions are one direction, and those of so many show it. */
const courses = { alike: 8, enough: 3 };
/** Degrees: with less, it points where its owner goes, and the compass errs. */
const aside = 40;

/**
 * How somebody holds the phone. Some point it aside all the time: then it shows how they turn, and how they walk shows where
 * to.
 */
export class HeldPhone {
  /** Degrees from where its owner goes to where it points. */
  private angle = 0;
  /** The same since it points where it does. */
  private seen = { angle: 0, count: 0 };
  /** Where it has pointed for a while. */
  private steady = { heading: Infinity, since: 0 };

  constructor(
    /** In milliseconds. */
    private readonly now: () => number,
  ) {}

  turnTo(heading: number) {
    // Infinity is no direction: the first one counts as a turn.
    if (Math.abs(normalizeAngle(heading - this.steady.heading)) < swaying) return;
    this.steady = { heading, since: this.now() };
    this.seen = { angle: 0, count: 0 };
  }

  /** Where they walk to, while the phone points to `heading`. */
  walk(course: number, heading: number) {
    if (this.now() - this.steady.since < courseIsLate) return;
    const { angle, count } = this.seen;
    const more = Math.min(courses.alike, count + 1);
    this.seen = { angle: normalizeAngle(angle + normalizeAngle(heading - course - angle) / more), count: more };
    if (more >= courses.enough) this.angle = this.seen.angle;
  }

  /** Where its owner faces. */
  facing(heading: number) {
    return Math.abs(this.angle) < aside ? heading : (heading - this.angle + 360) % 360;
  }
}
