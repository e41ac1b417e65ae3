import type { MotionManager } from "../../positioning/motion-manager.ts";

export type StillnessWatch = Pick<
  MotionManager,
  | "checkUserAccelerometer"
  | "updateMotionThresholds"
  | "setStableDurationRequirement"
  | "configureStabilityHistory"
  | "resetStability"
  | "startMotionMonitoring"
  | "stopMotionMonitoring"
  | "isDeviceStill"
  | "isStableLongEnough"
>;

/** Whoever can't hold the phone quite still gets the photo after so many milliseconds of good posture. */
const longestWait = 3000;

/** From now on the phone's movements count, if it can feel them and still should by then. */
export async function watchStillness(motion: StillnessWatch, user: object, isWanted: () => boolean) {
  if (!(await motion.checkUserAccelerometer()) || !isWanted()) return;
  motion.updateMotionThresholds(0.2);
  motion.setStableDurationRequirement(100);
  motion.configureStabilityHistory();
  motion.resetStability();
  motion.startMotionMonitoring(user);
}

/** @param since when the phone was first held well, by `performance.now()` */
export function isHeldStill(motion: StillnessWatch, since: number) {
  return motion.isDeviceStill && (motion.isStableLongEnough || performance.now() - since >= longestWait);
}
