import type { Step } from "../journey/step.ts";

/**
 * The steps of the way that the map SDK leads, completed from the way that was chosen where it says nothing. Only for the
 * first way: after a new one the old steps belong to another way.
 */
export const mergeSteps = (sdkSteps: readonly Step[], chosenSteps: readonly Step[]): Step[] =>
  sdkSteps.map((step, i) => {
    const chosen = chosenSteps[i];
    if (!chosen) return step;
    return {
      ...step,
      instruction: step.instruction || chosen.instruction,
      distance: step.distance > 0 ? step.distance : chosen.distance,
      duration: step.duration >= 1 ? step.duration : chosen.duration,
      points: step.points.length > 0 ? step.points : chosen.points,
      action: step.action === "straight" ? chosen.action : step.action,
      road: step.road || chosen.road,
      facility: chosen.facility,
    };
  });
