import type { FlashMode } from "../../../platform/camera.ts";
import type { CameraController } from "../camera-controller.ts";
import { log, logFailure } from "../camera-log.ts";
import { initializedController, type ControlledCamera } from "./controlled-camera.ts";

export const printFlashMode = (mode: FlashMode) => `FlashMode.${mode}`;

export class FlashControl {
  appliedFlashMode: FlashMode = "off";
  /** What the user chose; none stands for off. */
  desiredFlashMode?: FlashMode | undefined;

  constructor(private readonly camera: ControlledCamera) {}

  /** Gives a camera that was just opened the light that the user chose. */
  async putBack(controller: CameraController) {
    const mode = this.desiredFlashMode ?? "off";
    try {
      await controller.setFlashMode(mode);
      this.appliedFlashMode = mode;
      log(() => `闪光灯已设置为: ${printFlashMode(mode)}`);
    } catch (error) {
      logFailure("设置闪光灯模式失败", error);
      if (!controller.isInitialized) return; // closed meanwhile: the choice holds for the next opening
      this.appliedFlashMode = "off";
      this.desiredFlashMode = undefined;
    }
  }

  async setFlashMode(mode: FlashMode) {
    if (!this.camera.isInitialized) log("相机未初始化，无法设置闪光灯");
    const controller = initializedController(this.camera);
    try {
      await controller.setFlashMode(mode);
    } catch (error) {
      logFailure("设置闪光灯模式失败", error);
      throw error;
    }
    this.appliedFlashMode = mode;
    this.desiredFlashMode = mode === "off" ? undefined : mode;
    this.camera.notify();
    log(() => `闪光灯模式设置为: ${printFlashMode(mode)}`);
  }
}
