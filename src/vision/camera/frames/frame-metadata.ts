import { printedReal } from "../../../core/printed-form.ts";
import type { CameraFrame } from "../../../platform/camera.ts";
import { describeMotion, type MotionState } from "../../../positioning/motion-state.ts";

/** A frame with what speaks for and against it. */
export type FrameMetadata<Extra = undefined> = {
  readonly timestamp: Date;
  /** The higher, the better. */
  readonly score: number;
  readonly frame: CameraFrame;
  readonly motion: MotionState;
  readonly extra: Extra;
  /** Until this is called, engines can pull the frame by its id. */
  readonly giveBack: () => void;
};

export function printFrameMetadata({ score, motion, frame }: FrameMetadata<unknown>) {
  const { sensorExposureTime: time, sensorSensitivity: iso, lensAperture: aperture } = frame;
  return (
    `FrameMetadata(score: ${score.toFixed(2)}, motion: ${describeMotion(motion)}, ` +
    `exposure: ${time === undefined ? "N/A" : `1/${(1e9 / time).toFixed(0)}s`}, ` +
    `ISO: ${iso === undefined ? "N/A" : printedReal(iso)}, ` +
    `aperture: ${aperture === undefined ? "N/A" : `f/${aperture.toFixed(1)}`})`
  );
}
