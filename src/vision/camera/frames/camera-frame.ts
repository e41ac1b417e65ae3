/*
 * Turns a frame event from the platform into the frame that listeners receive, with a named format
 * and with intrinsics only when they are complete.
 */
import { printedReal } from "../../../core/printed-form.ts";
import type { FrameEvent, FramePlane } from "../../../platform/camera.ts";

export type FrameFormatGroup = "yuv420" | "nv21" | "jpeg" | "bgra8888" | "unknown";
export type CameraIntrinsics = { readonly fx: number; readonly fy: number; readonly cx: number; readonly cy: number };

/** One frame of the live picture. All listeners share it and may keep it; nobody changes it. */
export type CameraFrame = {
  /**
   * `raw` keeps the platform's number, so a format that falls under "unknown" can still be told
   * apart.
   */
  readonly format: { readonly group: FrameFormatGroup; readonly raw: number };
  readonly width: number;
  readonly height: number;
  readonly planes: readonly FramePlane[];
  /** The f-number. */
  readonly lensAperture?: number;
  /** In nanoseconds. */
  readonly sensorExposureTime?: number;
  /** ISO. */
  readonly sensorSensitivity?: number;
  readonly intrinsics?: CameraIntrinsics;
};

const formatGroups: Readonly<Record<number, FrameFormatGroup>> = { 35: "yuv420", 256: "jpeg", 17: "nv21" };

/**
 * Apart from format and intrinsics the fields are copied as they are; the copy is shallow, so the
 * planes are those of the event.
 */
export function cameraFrameFromEvent({ format, intrinsics, ...event }: FrameEvent): CameraFrame {
  const { fx, fy, cx, cy } = intrinsics ?? {};
  // Compared with undefined because 0 is a valid number here. If one of the four is missing, the
  // frame has no `intrinsics` key at all.
  const isWhole = fx !== undefined && fy !== undefined && cx !== undefined && cy !== undefined;
  return {
    ...event,
    format: { group: formatGroups[format] ?? "unknown", raw: format },
    ...(isWhole && { intrinsics: { fx, fy, cx, cy } }),
  };
}

export function printCameraIntrinsics({ fx, fy, cx, cy }: CameraIntrinsics) {
  return `CameraIntrinsics(fx: ${printedReal(fx)}, fy: ${printedReal(fy)}, cx: ${printedReal(cx)}, cy: ${printedReal(cy)})`;
}
