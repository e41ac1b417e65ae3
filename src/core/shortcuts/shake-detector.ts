import type { MotionSample, MotionSensors } from "../../platform/phone/motion-sensors.ts";

const gravity = 9.80665;
const samplingPeriod = 200;
/** In g, over the mean of the last samples: a phone at rest has 1. */
const threshold = 2;
const samplesKept = 5;
const minimumGap = 300;
const countResetTime = 2000;
const requiredCount = 2;

/** Calls back when the phone is shaken, again and again while the shaking lasts. */
export class ShakeDetector {
  private magnitudes: number[] = [];
  private count = 0;
  private lastCounted = performance.now();
  private readonly stopSensor: () => void;

  constructor(
    sensors: MotionSensors,
    private readonly onShake: () => void,
  ) {
    this.stopSensor = sensors.accelerometer(samplingPeriod, (sample) => this.take(sample));
  }

  stop() {
    this.stopSensor();
    this.magnitudes = [];
  }

  private take({ x, y, z }: MotionSample) {
    this.magnitudes = [...this.magnitudes, Math.hypot(x, y, z) / gravity].slice(-samplesKept);
    const mean = this.magnitudes.reduce((sum, magnitude) => sum + magnitude, 0) / this.magnitudes.length;
    if (!(mean > threshold)) return;
    const now = performance.now();
    if (now < this.lastCounted + minimumGap) return;
    if (this.lastCounted + countResetTime < now) this.count = 0;
    this.lastCounted = now;
    this.count += 1;
    if (this.count >= requiredCount) this.onShake();
  }
}
