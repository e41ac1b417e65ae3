import { pause } from "../waiting/pause.ts";
import { gaussian } from "./lift/gaussian.ts";
import { SimulatedAir } from "./lift/simulated-air.ts";
import { SimulatedLift } from "./lift/simulated-lift.ts";
import type { MotionSample, MotionSensors, PressureSample } from "../phone/motion-sensors.ts";

export type Vector = { x: number; y: number; z: number };

const gravity = 9.80665;
/** In m/s². */
const handTrembling = 0.03;

/** In rad/s: nobody turns faster. */
const fastestTurn = 4;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** A phone in somebody's hand. */
export class SimulatedMotionSensors implements MotionSensors {
  /** Set by hand; else the phone feels how it is carried. */
  private acceleration: Vector | undefined;
  private rotation: Vector = { x: 0, y: 0, z: 0 };
  private hasBarometer = true;
  private shakenUntil = 0;
  readonly lift = new SimulatedLift();
  readonly air = new SimulatedAir();

  constructor(
    /** Who carries it, and where it points, in degrees. */
    private readonly carrier: { readonly acceleration: Vector; readonly heading: number } = {
      acceleration: { x: 0, y: 0, z: gravity },
      heading: 0,
    },
  ) {}

  setAcceleration(acceleration: Vector | undefined) {
    this.acceleration = acceleration;
  }

  setRotation(rotation: Vector) {
    this.rotation = rotation;
  }

  /** `undefined` takes the barometer away. */
  setPressure(hectopascal: number | undefined) {
    this.hasBarometer = hectopascal !== undefined;
    const now = Date.now();
    if (hectopascal !== undefined) this.air.setPressure(hectopascal, this.lift.at(now).height, now);
  }

  /** Long and strong enough for everybody who watches for a shake. */
  shake() {
    this.shakenUntil = Date.now() + 1800;
  }

  /**
   * Up for positive floors, down for negative ones, with a stop between several. A car that is under way goes on after its
   * next stop. Ends when it stands.
   */
  async rideElevator(...floors: number[]) {
    let end = Date.now();
    for (const distance of floors) end = this.lift.ride(distance, Date.now());
    await pause(end - Date.now());
  }

  private current(): Vector {
    const now = Date.now();
    if (now >= this.shakenUntil) return this.acceleration ?? this.inTheHand(now);
    const side = Math.floor(now / 100) % 2 === 0 ? 1 : -1;
    return { x: side * 3.5 * gravity, y: 0, z: gravity };
  }

  /** No hand is quite still. */
  private inTheHand(now: number): Vector {
    const { x, y, z } = this.carrier.acceleration;
    const tremble = () => handTrembling * gaussian(Math.random);
    return { x: x + tremble(), y: y + tremble(), z: z + this.lift.at(now).pull + tremble() };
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
    let felt = this.carrier.heading;
    let last = Date.now();
    return every(period, (time) => {
      const seconds = Math.max(time - last, 1) / 1000;
      last = time;
      const left = ((this.carrier.heading - felt + 540) % 360) - 180;
      const speed = Math.min(Math.max(radians(left) / seconds, -fastestTurn), fastestTurn);
      felt = (felt + (speed * seconds * 180) / Math.PI + 360) % 360;
      const { x, y, z } = this.rotation;
      listener({ x, y, z: z - speed, time });
    });
  }

  barometer(period: number, listener: (sample: PressureSample) => void) {
    return every(period, (time) => {
      if (this.hasBarometer) listener({ hectopascal: this.air.pressureAt(this.lift.at(time).height, time), time });
    });
  }
}

function every(period: number, act: (time: number) => void) {
  const timer = setInterval(() => act(Date.now()), period);
  return () => clearInterval(timer);
}
