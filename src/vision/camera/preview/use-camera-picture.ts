import { useRef } from "react";
import type { CameraService } from "../camera-service.ts";
import { useCamera } from "./use-camera.ts";
import { useLateCameraNotice } from "./use-late-camera-notice.ts";
import { useWayBack } from "./use-way-back.ts";

/** For a page with the live picture as a button, which comes and goes with the camera. Returns that button's place. */
export function useCameraPicture(camera: CameraService, isVisible: boolean, hasPanel = false) {
  useCamera(camera);
  const picture = useRef<HTMLButtonElement>(null);
  useWayBack(picture, camera.isCameraReady, hasPanel);
  useLateCameraNotice(isVisible, camera.isCameraReady);
  return picture;
}
