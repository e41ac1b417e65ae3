import type { CameraService } from "../camera/camera-service.ts";
import type { LightLevel } from "../camera/controls/light-meter.ts";

const texts: Readonly<Record<LightLevel, string>> = {
  veryBright: "光线很亮",
  bright: "光线偏亮",
  normal: "光线适中",
  dim: "光线偏暗",
  veryDim: "光线很暗",
  unknown: "光线未知",
};

/** How light it is before the camera, for the user. */
export const lightText = ({ isCameraReady, lightLevel }: CameraService) =>
  texts[isCameraReady ? lightLevel : "unknown"];
