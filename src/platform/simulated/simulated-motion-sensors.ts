import type { MotionSample, MotionSensors, PressureSample } from "../motion-sensors.ts";

export type Vector = { x: number; y: number; z: number };

const gravity = 9.80665;

/** A phone at rest on a table, until somebody moves it. */
export class SimulatedMotionSensors implements MotionSensors {
  /** Set by hand; else the phone feels how it is carried. */
  private acceleration: Vector | undefined;
  private rotation: Vector = { x: 0, y: 0, z: 0 };
  private hectopascal: number | undefined = 1013.25;
  private shakenUntil = 0;

  constructor(private readonly carried: () => Vector = () => ({ x: 0, y: 0, z: gravity })) {}

  setAcceleration(acceleration: Vector | undefined) {
    this.acceleration = acceleration;
  }

  setRotation(rotation: Vector) {
    this.rotation = rotation;
  }

  /** `undefined` takes the barometer away. */
  setPressure(hectopascal: number | undefined) {
    this.hectopascal = hectopascal;
  }

  /** Long and strong enough for everybody who watches for a shake. */
  shake() {
    this.shakenUntil = Date.now() + 1800;
  }

  /** Up for positive floors, down for negative ones: pressure and acceleration together, three metres a floor. */
  rideElevator(floors: number) {
    const speed = 1.5;
    const direction = Math.sign(floors);
    const seconds = (Math.abs(floors) * 3) / speed + 1;
    const start = Date.now();
    const startPressure = this.hectopascal ?? 1013.25;
    const timer = setInterval(() => {
      const elapsed = Math.min((Date.now() - start) / 1000, seconds);
      const isSpeedingUp = elapsed < 1;
      const isSlowingDown = elapsed > seconds - 1 && elapsed < seconds;
      const pull = isSpeedingUp ? speed : isSlowingDown ? -speed : 0;
      const climbed = ridden(elapsed, seconds, speed) * direction;
      this.acceleration = { x: 0, y: 0, z: gravity + pull * direction };
      this.hectopascal = startPressure - climbed * 0.12;
      if (elapsed < seconds) return;
      clearInterval(timer);
      this.acceleration = undefined;
    }, 20);
  }

  private current(): Vector {
    if (Date.now() >= this.shakenUntil) return this.acceleration ?? this.carried();
    const side = Math.floor(Date.now() / 100) % 2 === 0 ? 1 : -1;
    return { x: side * 3.5 * gravity, y: 0, z: gravity };
  }

  accelerometer(period: number, listener: (sample: MotionSample) => void) {
    return every(period, (time) => listener({ ...this.current(), time }));
  }

  linearAcceleration(period: number, listener: (sample: MotionSample) => void) {
    return every(period, (time) => {
      const { x, y, z } = this.current();
      listener({ x, y, z: z - gravity, time });
    });
  }

  gyroscope(period: number, listener: (sample: MotionSample) => void) {
    return every(period, (time) => listener({ ...this.rotation, time }));
  }

  barometer(period: number, listener: (sample: PressureSample) => void) {
    return every(period, (time) => {
      if (this.hectopascal !== undefined) listener({ hectopascal: this.hectopascal, time });
    });
  }
}

/** Metres after some seconds of a ride that speeds up for one second and slows down for one. */
function ridden(elapsed: number, seconds: number, speed: number) {
  const speedingUp = Math.min(elapsed, 1);
  const steady = Math.max(0, Math.min(elapsed, seconds - 1) - 1);
  const slowingDown = Math.max(0, elapsed - (seconds - 1));
  return speed * (speedingUp ** 2 / 2 + steady + slowingDown - slowingDown ** 2 / 2);
}

function every(period: number, act: (time: number) => void) {
  const timer = setInterval(() => act(Date.now()), period);
  return () => clearInterval(timer);
}
