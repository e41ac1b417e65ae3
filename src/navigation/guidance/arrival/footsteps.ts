import type { MotionSensors } from "../../../platform/phone/motion-sensors.ts";

/** In milliseconds. */
const period = 50;
const shortestStep = 250;
const longestStep = 1200;
/** In m/s²: so hard a step shakes the phone, and so still it is between two. */
const jolt = 2;
const rest = 1;
/** A hand that turns the phone shakes it, too, but not in the rhythm of steps. */
const rhythm = 3;

/** Hears each step of somebody who walks with the phone. Returns the way to stop. */
export function onFootstep(sensors: Pick<MotionSensors, "linearAcceleration">, hear: () => void) {
  let isJolted = false;
  let last = -Infinity;
  let count = 0;
  return sensors.linearAcceleration(period, ({ x, y, z, time }) => {
    const strength = Math.hypot(x, y, z);
    if (strength < rest) isJolted = false;
    if (strength < jolt || isJolted) return;
    isJolted = true;
    const pause = time - last;
    if (pause < shortestStep) return;
    last = time;
    count = pause > longestStep ? 1 : count + 1;
    if (count >= rhythm) hear();
  });
}
