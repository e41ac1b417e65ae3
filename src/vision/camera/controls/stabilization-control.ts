/*
 * Keeps the chosen video stabilization and passes it to the camera's controller.
 * `setVideoStabilization` first asks whether the camera supports it, and that answer is remembered
 * until `reset`. `putBack` gives the kept mode to a controller that was just opened.
 */
import { printed } from "../../../core/printed-form.ts";
import type { CameraController, VideoStabilizationMode } from "../camera-controller.ts";
import { log, logFailure } from "../camera-log.ts";
import { initializedController, type ControlledCamera } from "./controlled-camera.ts";

const labels: Record<VideoStabilizationMode, string> = { off: "关闭", standard: "标准", auto: "自动", best: "最佳" };

export class StabilizationControl {
  stabilizationMode: VideoStabilizationMode = "off";
  supportedStabilizationModes: readonly string[] = [];
  /**
   * Undefined means not yet asked, which differs from a known false.
   */
  private eisSupported?: boolean | undefined;

  constructor(private readonly camera: ControlledCamera) {}

  /** Another camera may do it differently. */
  reset() {
    this.stabilizationMode = "off";
    this.eisSupported = undefined;
    this.supportedStabilizationModes = [];
  }

  /**
   * A failure is only logged and the mode is kept, so the next opening tries it again.
   */
  async putBack(controller: CameraController) {
    if (this.stabilizationMode === "off") return;
    await controller
      .setVideoStabilizationMode(this.stabilizationMode)
      .catch((error: unknown) => logFailure("设置视频防抖失败", error));
  }

  async isVideoStabilizationSupported() {
    if (this.eisSupported !== undefined) return this.eisSupported;
    const { controller, isInitialized } = this.camera;
    if (!controller || !isInitialized) {
      log("相机未初始化，无法检查 EIS 支持");
      // Not remembered, so the question is asked properly once the camera is open.
      return false;
    }
    try {
      const isSupported = (this.eisSupported = await controller.isEisSupported());
      log(() => `EIS 支持状态: ${isSupported}`);
      if (isSupported) {
        this.supportedStabilizationModes = ["Standard"];
        log(() => `支持的防抖模式: ${printed(this.supportedStabilizationModes)}`);
      }
      return isSupported;
    } catch (error) {
      logFailure("检查 EIS 支持失败", error);
      // A failed query counts as unsupported until `reset`; later calls do not ask again.
      return (this.eisSupported = false);
    }
  }

  /**
   * Throws when the camera is not initialized or the controller refuses, but an unsupported mode
   * is merely logged.
   */
  async setVideoStabilization(mode: VideoStabilizationMode) {
    // Also for a camera that has gone: it comes back without.
    if (mode === "off") this.stabilizationMode = mode;
    if (!this.camera.isInitialized) log("相机未初始化，无法设置视频防抖");
    const controller = initializedController(this.camera);
    // "off" skips the check, so it reaches the controller whatever the camera supports.
    if (mode !== "off" && !(await this.isVideoStabilizationSupported())) {
      return log("设备不支持视频防抖，忽略设置");
    }
    try {
      await controller.setVideoStabilizationMode(mode);
    } catch (error) {
      logFailure("设置视频防抖失败", error);
      throw error;
    }
    // Stored only after the controller has accepted it, so a refused mode is not put back at the
    // next opening.
    this.stabilizationMode = mode;
    log(() => `视频防抖模式已设置为 ${labels[mode]}`);
    this.camera.notify();
  }
}
