import { print } from "../../../core/print.ts";
import type { BarometerService } from "../../../positioning/floors/barometer-service.ts";
import { ElevatorAccelTracker } from "../../../positioning/floors/elevator-accel-tracker.ts";
import type { ElevatorDetectionService } from "../../../positioning/floors/elevator-detection-service.ts";
import { ElevatorKalmanFilter } from "../../../positioning/floors/elevator-kalman-filter.ts";
import type { ElevatorMotion } from "../../../positioning/floors/elevator-motion.ts";
import type { VerticalMotion } from "../../../positioning/floors/vertical-motion.ts";

const shortestPause = 99;

type SensorListener = {
  readonly onPressure: (pressure: number) => void;
  readonly onMotion: (motion: ElevatorMotion | undefined) => void;
};

/** What the floors feel of the phone: the pressure while somebody is with them, and the car's pull during a ride. */
export class FloorSensors {
  readonly tracker: ElevatorAccelTracker;
  private readonly kalman: ElevatorKalmanFilter;
  private endings: (() => void)[] = [];

  constructor(
    private readonly barometer: BarometerService,
    private readonly detection: ElevatorDetectionService,
    motion: VerticalMotion,
  ) {
    this.tracker = new ElevatorAccelTracker(motion);
    this.kalman = new ElevatorKalmanFilter(motion);
  }

  get lastPressure() {
    return this.barometer.lastPressure;
  }

  hasBarometer = () => this.barometer.checkAvailability();

  start({ onPressure, onMotion }: SensorListener) {
    if (this.endings.length > 0) return;
    let last = 0;
    const hear = (pressure: number) => {
      const now = Date.now();
      if (now - last <= shortestPause) return;
      last = now;
      onPressure(pressure);
    };
    this.barometer.start();
    this.endings = [this.barometer.onPressure(hear), this.detection.onMotion(onMotion)];
    this.detection.start(this.barometer.onPressure);
    print("FloorDetectionBloc: 开始监测");
  }

  stop() {
    this.stopRide();
    if (this.endings.length === 0) return;
    for (const end of this.endings.splice(0)) end();
    this.detection.stop();
    this.barometer.stop();
    print("FloorDetectionBloc: 停止监测");
  }

  startRide(pressure: number) {
    this.kalman.start(pressure);
    this.tracker.start();
  }

  stopRide() {
    this.kalman.stop();
    this.tracker.stop();
  }
}
