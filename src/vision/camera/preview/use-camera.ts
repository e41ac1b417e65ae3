import { useSyncExternalStore } from "react";
import type { CameraService } from "../camera-service.ts";

/** Draws a component anew whenever something about the camera has changed. */
export function useCamera(camera: CameraService) {
  useSyncExternalStore(camera.onChange, () => camera.changeCount);
}
