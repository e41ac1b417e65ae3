import { Listeners } from "../../listeners.ts";
import type { MotionSample, MotionSensors } from "../../phone/motion-sensors.ts";

type Reading = { x: number | null; y: number | null; z: number | null } | null;

const radians = Math.PI / 180;

/** The browser's motion events, heard once for all who listen, and thinned out to the period that each has asked for. */
export class BrowserMotionSensors implements MotionSensors {
  private readonly events = new Listeners<DeviceMotionEvent>();

  readonly accelerometer = this.sensor((event) => event.accelerationIncludingGravity);
  readonly linearAcceleration = this.sensor((event) => event.acceleration);
  readonly gyroscope = this.sensor(
    ({ rotationRate }) =>
      rotationRate && {
        x: (rotationRate.beta ?? 0) * radians,
        y: (rotationRate.gamma ?? 0) * radians,
        z: (rotationRate.alpha ?? 0) * radians,
      },
  );
  /** No browser has one: whoever waits for a sample takes it for missing. */
  readonly barometer = () => () => {};

  private sensor(read: (event: DeviceMotionEvent) => Reading) {
    return (period: number, listener: (sample: MotionSample) => void) => {
      let next = 0;
      const hear = (event: DeviceMotionEvent) => {
        const reading = read(event);
        if (!reading || reading.x === null || reading.y === null || reading.z === null) return;
        // Events come at about 60 a second; half a step of tolerance keeps the mean period right.
        if (event.timeStamp < next - 8) return;
        next = Math.max(next + period, event.timeStamp);
        listener({ x: reading.x, y: reading.y, z: reading.z, time: performance.timeOrigin + event.timeStamp });
      };
      const leave = this.events.add(hear);
      addEventListener("devicemotion", this.events.tell); // once, however often it is added
      return () => {
        leave();
        if (this.events.size === 0) removeEventListener("devicemotion", this.events.tell);
      };
    };
  }
}
