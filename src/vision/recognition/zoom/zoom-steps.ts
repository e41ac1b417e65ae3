import type { CameraRange } from "../../../platform/camera.ts";

/** The levels at which the zoom stops when it is changed step by step. */
export function zoomSteps({ min, max }: CameraRange): readonly number[] {
  const steps = min < 1 ? [min] : [];
  for (let step = 1; step <= max; step++) steps.push(step);
  return steps.length < 2 ? [min, max] : steps;
}

export const nextZoomUp = (steps: readonly number[], zoom: number) =>
  steps.find((step) => step > zoom + 0.01) ?? steps.at(-1)!;

export const nextZoomDown = (steps: readonly number[], zoom: number) =>
  steps.findLast((step) => step < zoom - 0.01) ?? steps[0]!;

export const zoomLabel = (zoom: number) => `${zoom.toFixed(1)}倍变焦`;
