import { makeDeviceException } from "../../../core/app-exception.ts";
import type { CameraController } from "../camera-controller.ts";

/** What the controls know of the camera that they work on. */
export interface ControlledCamera {
  readonly controller?: CameraController | undefined;
  readonly isInitialized: boolean;
  readonly isReady: boolean;
  /** Lets everybody who shows something of the camera draw it anew. */
  notify(): void;
}

/** The controller, or a failure that can be shown. */
export function initializedController({ controller, isInitialized }: ControlledCamera) {
  if (!controller || !isInitialized) throw makeDeviceException("相机未初始化", { code: "CAMERA_NOT_INITIALIZED" });
  return controller;
}
