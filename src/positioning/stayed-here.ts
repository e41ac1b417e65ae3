import type { MotionSample, MotionSensors } from "../platform/phone/motion-sensors.ts";

/** In milliseconds. */
const sampling = 50;
/** A hand that moves has come to rest again within so many milliseconds; what sets out has not. */
const span = 4000;
/** In m/s², over a span: steps shake a phone harder than this, also in a pocket. */
const walking = 0.6;
/** In m/s², over a span and in one direction: a bus or a train that sets out. */
const riding = 0.4;
/** So many spans of steps lead no farther than a room. */
const mostSpans = 2;
/** A phone that has felt nothing for so many milliseconds may have been carried anywhere. */
const longestGap = 2000;
/** Positions come about one a second: only without them it takes sensors to know more. */
const patience = 3000;

/** Feels whether the phone is still where its last position was, while no other one comes: indoors that may take minutes. */
export class StayedHere {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private leaveSensor: (() => void) | undefined;
  private hasLeft = true;
  private last = 0;

  constructor(private readonly sensors: Pick<MotionSensors, "linearAcceleration">) {}

  /** False also while nothing is known of it. */
  get isSo() {
    return !this.hasLeft && Date.now() - this.last < longestGap;
  }

  /** There is a position at which the phone rests. */
  begin() {
    this.end();
    this.timer = setTimeout(() => this.feel(), patience);
  }

  end() {
    clearTimeout(this.timer);
    this.leaveSensor?.();
    this.leaveSensor = undefined;
    this.hasLeft = true;
  }

  private feel() {
    let samples: MotionSample[] = [];
    let spansOfSteps = 0;
    let began = Date.now();
    this.hasLeft = false;
    this.last = began;
    this.leaveSensor = this.sensors.linearAcceleration(sampling, (sample) => {
      const now = Date.now();
      if (now - this.last > longestGap) return this.end();
      this.last = now;
      samples.push(sample);
      if (now - began < span) return;
      const { shaking, pull } = summary(samples);
      samples = [];
      began = now;
      if (shaking > walking) spansOfSteps++;
      if (pull > riding || spansOfSteps > mostSpans) this.end();
    });
  }
}

function summary(samples: readonly MotionSample[]) {
  const mean = (read: (sample: MotionSample) => number) =>
    samples.reduce((sum, sample) => sum + read(sample), 0) / samples.length;
  return {
    shaking: mean(({ x, y, z }) => Math.hypot(x, y, z)),
    pull: Math.hypot(
      mean(({ x }) => x),
      mean(({ y }) => y),
      mean(({ z }) => z),
    ),
  };
}
