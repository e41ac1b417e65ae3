import type { MotionSensors } from "../../platform/phone/motion-sensors.ts";

const gravity = 9.80665;
const samplingPeriod = 200;
/** In g, over the mean of the last samples: a phone at rest has 1. */
const threshold = 2;
const samplesKept = 5;
const minimumGap = 300;
const countResetTime = 2000;
const requiredCount = 2;

/** Calls back when the phone is shaken, again and again while the shaking lasts. Returns the way to stop. */
export function detectShakes(sensors: MotionSensors, onShake: () => void) {
  let magnitudes: number[] = [];
  let count = 0;
  let lastCounted = performance.now();
  return sensors.accelerometer(samplingPeriod, ({ x, y, z }) => {
    magnitudes = [...magnitudes, Math.hypot(x, y, z) / gravity].slice(-samplesKept);
    const mean = magnitudes.reduce((sum, magnitude) => sum + magnitude, 0) / magnitudes.length;
    if (!(mean > threshold)) return;
    const now = performance.now();
    if (now < lastCounted + minimumGap) return;
    if (lastCounted + countResetTime < now) count = 0;
    lastCounted = now;
    count += 1;
    if (count >= requiredCount) onShake();
  });
}
