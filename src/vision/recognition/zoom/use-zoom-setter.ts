import { useState } from "react";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import type { CameraService } from "../../camera/camera-service.ts";

/** Sets the zoom from a moving finger: the camera gets the latest wish as soon as it is done with the one before. */
export function useZoomSetter(camera: CameraService, level: "变焦" | "缩放" = "变焦") {
  const [setZoom] = useState(() => {
    let wanted: number | undefined;
    let isAtWork = false;
    return async (zoom: number) => {
      wanted = zoom;
      if (isAtWork) return;
      isAtWork = true;
      while (wanted !== undefined) {
        const next = wanted;
        wanted = undefined;
        await camera
          .setZoomLevel(next)
          .catch((error: unknown) => print(() => `RecognitionScreen: 设置${level}级别失败: ${printed(error)}`));
      }
      isAtWork = false;
    };
  });
  return setZoom;
}
