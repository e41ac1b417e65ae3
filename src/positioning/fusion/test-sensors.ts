import { Listeners } from "../../platform/listeners.ts";
import type { MotionSample, MotionSensors } from "../../platform/phone/motion-sensors.ts";
import { sensorPeriod } from "./step-detector.ts";

const gravity = 9.80665;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** For tests: a phone that is carried, fifty samples a second, as fast as the test wants. */
export class CarriedPhone implements Pick<MotionSensors, "accelerometer" | "gyroscope"> {
  /** In milliseconds. */
  time = 0;
  /** Steps a second. */
  pace = 0;
  /** Its top is lifted by so many degrees. */
  tilt = 0;
  heading = 0;
  private readonly accelerations = new Listeners<MotionSample>();
  private readonly rotations = new Listeners<MotionSample>();

  accelerometer = (_: number, listener: (sample: MotionSample) => void) => this.accelerations.add(listener);
  gyroscope = (_: number, listener: (sample: MotionSample) => void) => this.rotations.add(listener);

  get listeners() {
    return this.accelerations.size + this.rotations.size;
  }

  /** Turns by so many degrees to the right meanwhile. */
  pass(milliseconds: number, turn = 0) {
    const count = milliseconds / sensorPeriod;
    for (let i = 0; i < count; i++) {
      this.time += sensorPeriod;
      this.heading = (this.heading + turn / count + 360) % 360;
      const [up, ahead] = [Math.cos(radians(this.tilt)), Math.sin(radians(this.tilt))];
      const felt = (strength: number) => ({ x: 0, y: strength * ahead, z: strength * up, time: this.time });
      this.rotations.tell(felt(-radians(turn) / (milliseconds / 1000)));
      const step = 3.5 * Math.sin((this.time / 1000) * this.pace * 2 * Math.PI);
      this.accelerations.tell(felt(gravity + (this.pace > 0 ? step : 0)));
    }
  }
}
