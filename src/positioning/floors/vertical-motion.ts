import { Listeners } from "../../platform/listeners.ts";
import type { MotionSample, MotionSensors } from "../../platform/phone/motion-sensors.ts";

const samplingPeriod = 20;

/** `vertical` in m/s², positive when the phone speeds up downwards; `total` is the length of the whole acceleration. */
export type VerticalSample = { readonly vertical: number; readonly total: number; readonly time: number };

/** How the phone is carried up and down, however it is held. Each sensor runs once for all who listen. */
export class VerticalMotion {
  private readonly samples = new Listeners<VerticalSample>();
  private gravity = { x: 0, y: -9.81, z: 0 };
  private endings: (() => void)[] = [];

  constructor(private readonly sensors: Pick<MotionSensors, "accelerometer" | "linearAcceleration">) {}

  listen(hear: (sample: VerticalSample) => void) {
    const leave = this.samples.add(hear);
    if (this.samples.size === 1) {
      this.endings = [
        this.sensors.accelerometer(samplingPeriod, (sample) => this.feelGravity(sample)),
        this.sensors.linearAcceleration(samplingPeriod, (sample) => this.samples.tell(this.verticalOf(sample))),
      ];
    }
    return () => {
      leave();
      if (this.samples.size === 0) for (const end of this.endings.splice(0)) end();
    };
  }

  private feelGravity({ x, y, z }: MotionSample) {
    const { gravity } = this;
    this.gravity = {
      x: 0.1 * x + 0.9 * gravity.x,
      y: 0.1 * y + 0.9 * gravity.y,
      z: 0.1 * z + 0.9 * gravity.z,
    };
  }

  private verticalOf({ x, y, z, time }: MotionSample): VerticalSample {
    const { gravity } = this;
    const weight = Math.hypot(gravity.x, gravity.y, gravity.z);
    const vertical = weight < 1 ? 0 : -(x * gravity.x + y * gravity.y + z * gravity.z) / weight;
    return { vertical, total: Math.hypot(x, y, z), time };
  }
}

/** What a metre of height changes, in hPa. */
export const hectopascalPerMetre = 0.12;

/** Seconds since the last sample, unless there was none or it is too near or too far to count from. */
export function usableStep(time: number, last: number | undefined) {
  const step = last === undefined ? 0 : (time - last) / 1000;
  return step > 0.005 && step < 0.5 ? step : undefined;
}
