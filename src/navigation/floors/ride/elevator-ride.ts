import { print } from "../../../core/print.ts";
import { hair, printElevatorDirection, type ElevatorDirection } from "../../../positioning/floors/elevator-motion.ts";

/** What is known of a ride, as its page shows it. */
export type RideState = {
  /** The car moves. */
  readonly isMoving: boolean;
  /** It has moved in this ride. */
  readonly rideStarted: boolean;
  /** The direction in which the target lies was known when the car began to move. */
  readonly directionPreset: boolean;
  readonly wrongElevator: boolean;
  readonly expectedDirection?: ElevatorDirection | undefined;
};

export const noRide: RideState = {
  isMoving: false,
  rideStarted: false,
  directionPreset: false,
  wrongElevator: false,
  expectedDirection: undefined,
};

type RidePlan = {
  /** The target's pressure in today's air, in hPa. */
  readonly targetPressure?: number | undefined;
  /** How far from it counts as there. */
  readonly tolerance: number;
};

type MotionFeeler = { readonly active: boolean; resetActiveState(): void };

type Sample = { readonly pressure: number; readonly time: number };

const memory = 1600;
/** In hPa a second. A car that changes the pressure less is about to stand. */
const slopeOfRest = 0.015;
const restAfter = 200;
/** Without a motion that was felt (stairs, a very soft lift) the pressure must rest for so long. */
const unfeltRest = 4000;
const arrivalWait = 2000;
const restingDifference = 0.02;
const directionAfter = 600;
const directionDifference = 0.05;

const log = (line: () => string) => print(() => `FloorDetectionBloc${line()}`);

/** Follows one ride, pressure by pressure: is the car moving, does it go the right way, does it stand at the target? */
export class ElevatorRide {
  state = noRide;
  private history: Sample[] = [];
  /** Since when the pressure has hardly changed any more; `Infinity` while it changes, nothing before. */
  private calmSince: number | undefined;
  private motionSince = 0;
  /** Since when the car's motion isn't felt any more. */
  private idleSince: number | undefined;
  /** Since when the car has been standing at the target. */
  private standingSince: number | undefined;
  private wrongWays = 0;

  constructor(
    private readonly plan: RidePlan,
    private readonly feeler: MotionFeeler,
  ) {}

  /** True once, when the car stands at the target. Nothing follows after that. */
  follow(pressure: number, now: number): boolean {
    this.history = [...this.history.filter(({ time }) => time >= now - memory), { pressure, time: now }];
    this.noticeStop(now);
    const { isMoving: wasMoving, rideStarted } = this.state;
    const isMoving = this.feeler.active || this.isAboutToArrive(now);
    if (isMoving && !wasMoving) this.begin(pressure, now);
    else if (isMoving) this.checkDirection(now);
    else this.state = { ...this.state, expectedDirection: undefined };
    this.state = { ...this.state, isMoving, rideStarted: rideStarted || isMoving };
    if (!this.hasArrived(now)) return false;
    this.state = noRide;
    return true;
  }

  /** "Stopped" would be said into the arrival. */
  private isAboutToArrive(now: number) {
    if (this.feeler.active || !this.state.isMoving) return false;
    this.idleSince ??= now;
    return now - this.idleSince < arrivalWait && this.isAtTarget();
  }

  private isAtTarget() {
    const { targetPressure, tolerance } = this.plan;
    return targetPressure !== undefined && Math.abs(mean(this.history) - targetPressure) <= tolerance + hair;
  }

  /** The car's last pull is too soft to feel: that it stands is told by the pressure. */
  private noticeStop(now: number) {
    const [first, last] = [this.history[0]!, this.history.at(-1)!];
    if (!this.state.isMoving || first === last) {
      this.calmSince = undefined;
      return;
    }
    const span = last.time - first.time;
    const slope = span < 1 ? 0 : (last.pressure - first.pressure) / (span / 1000);
    if (Math.abs(slope) >= slopeOfRest - hair) this.calmSince = Infinity;
    else if (this.calmSince === Infinity) this.calmSince = now;
    const low = now - (this.calmSince ?? Infinity);
    if (span < 800 || low < restAfter) return;
    this.feeler.resetActiveState();
    this.calmSince = undefined;
    log(() => `[STOP]: 气压斜率持续低于阈值 ${low}ms，强制重置加速度计 (slope=${slope.toFixed(4)}hPa/s)`);
  }

  private begin(pressure: number, now: number) {
    this.calmSince = undefined;
    this.idleSince = undefined;
    this.motionSince = now;
    this.wrongWays = 0;
    const before = this.history.findLast(({ time }) => time <= now - 1000);
    const baseline = before?.pressure ?? pressure;
    const age = before ? now - before.time : 0;
    log(() => `: 电梯开始运动，方向基准=${baseline.toFixed(3)} hPa (回看 ${age}ms 前)`);
    // From where the car stands: it may have gone past the target.
    const difference = (this.plan.targetPressure ?? baseline) - baseline;
    const expectedDirection = difference === 0 ? undefined : difference < 0 ? "up" : "down";
    this.state = { ...this.state, expectedDirection, wrongElevator: false };
    if (!expectedDirection) return;
    this.state = { ...this.state, directionPreset: true };
    log(() => `: 启动时立即设期望方向=${printElevatorDirection(expectedDirection)} (差=${difference.toFixed(3)})`);
  }

  private checkDirection(now: number) {
    const { expectedDirection: expected, wrongElevator } = this.state;
    const change = this.change(now);
    if (!expected || change === undefined || now - this.motionSince < directionAfter) return;
    const actual = change > directionDifference ? "down" : change < -directionDifference ? "up" : undefined;
    this.wrongWays = actual && actual !== expected ? this.wrongWays + 1 : 0;
    if (actual === expected) this.state = { ...this.state, wrongElevator: false };
    if (wrongElevator || this.wrongWays < 2) return;
    this.state = { ...this.state, wrongElevator: true };
    const [wanted, gone] = [printElevatorDirection(expected), printElevatorDirection(actual!)];
    log(() => `: 坐错电梯 (期望=${wanted}, 实际=${gone})`);
  }

  private hasArrived(now: number) {
    const change = this.change(now);
    const isStanding = change !== undefined && Math.abs(change) < restingDifference;
    if (!isStanding || !this.isAtTarget()) {
      this.standingSince = undefined;
      return false;
    }
    if (this.standingSince === undefined) {
      this.standingSince = now;
      return false;
    }
    // What was measured before the car began to move, perhaps in the wind, says nothing of the target.
    if (this.state.rideStarted) return now - this.motionSince >= memory;
    return now - this.standingSince >= unfeltRest;
  }

  /** How the mean of the newer half of what is remembered differs from that of the older; none until there is enough. */
  private change(now: number) {
    if (this.history[0]!.time > now - 0.8 * memory) return undefined;
    const middle = now - memory / 2;
    const older = this.history.filter(({ time }) => time <= middle);
    const newer = this.history.filter(({ time }) => time > middle);
    return older.length === 0 || newer.length === 0 ? undefined : mean(newer) - mean(older);
  }
}

const mean = (samples: readonly Sample[]) => samples.reduce((sum, { pressure }) => sum + pressure, 0) / samples.length;
