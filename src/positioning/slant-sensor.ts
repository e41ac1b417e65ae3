import type { MotionSensors } from "../platform/phone/motion-sensors.ts";

/** In milliseconds. */
const samplingPeriod = 40;
/** A trembling hand and a step are evened out over so many milliseconds. */
const memory = 150;
/** What was felt so long ago says nothing of the phone now. */
const longestSilence = 500;
/** In m/s². A phone that looks at the ground or the sky has no upright. */
const leastPull = 4;
/** In degrees. Farther aslant a phone lies on its side, and some turn the camera's picture by themselves. */
const mostSlant = 60;

export type FollowedSlant = {
  /**
   * How far what stands upright stands aslant in the back camera's picture, clockwise and in degrees. 0 while that isn't known, as on a
   * phone without the sensor.
   */
  readonly degrees: number;
  readonly stop: () => void;
};

/** Feels how far the phone is turned around its camera's axis. Who can't see the picture can't know. */
export class SlantSensor {
  constructor(private readonly sensors: Pick<MotionSensors, "accelerometer">) {}

  follow(): FollowedSlant {
    let felt = { x: 0, y: 0, time: -Infinity };
    const stop = this.sensors.accelerometer(samplingPeriod, ({ x, y, time }) => {
      const kept = Math.exp((felt.time - time) / memory);
      felt = { x: felt.x * kept + x * (1 - kept), y: felt.y * kept + y * (1 - kept), time };
    });
    return {
      get degrees() {
        const { x, y, time } = felt;
        if (Date.now() - time > longestSilence || Math.hypot(x, y) < leastPull) return 0;
        // Some browsers have the pull point down, others up.
        const degrees = (Math.atan(x / y) * 180) / Math.PI;
        return Math.abs(degrees) <= mostSlant ? degrees : 0;
      },
      stop,
    };
  }
}
