import { printedReal } from "../../core/printed-form.ts";
import type { FlashMode, LensDirection } from "../../platform/camera.ts";
import type { CameraService } from "../camera/camera-service.ts";
import { printFlashMode } from "../camera/controls/flash-control.ts";
import { log, logFailure } from "./recognition-log.ts";

const flashLines = {
  切换: { done: (mode: FlashMode) => `闪光灯切换成功: ${printFlashMode(mode)}`, failed: "闪光灯切换失败" },
  恢复: { done: (mode: FlashMode) => `闪光灯恢复: ${printFlashMode(mode)}`, failed: "闪光灯恢复失败" },
  关闭: { done: () => "闪光灯已关闭", failed: "关闭闪光灯失败" },
};

/** The recognition tab's hold on the shared camera. Light and zoom go with the tab, and come back with it. */
export class RecognitionCamera {
  private savedZoomLevel = 1;
  /** Whose zoom that is. */
  private lens: LensDirection = "back";
  /** A camera that has been closed comes back with its ordinary zoom. */
  private zoom: "kept" | "lost" | "returning" = "lost";
  private isHeld = false;
  /** For a camera that opens later than it was asked to. */
  private awaitedLight: FlashMode | undefined;
  /** Starts and stops overtake each other: only the last one counts. */
  private run = 0;

  constructor(private readonly camera: CameraService) {}

  /** Returns the way to let go of it. */
  follow() {
    return this.camera.onChange(() => {
      this.followZoom();
      this.lightUp();
    });
  }

  async start(flashMode: FlashMode) {
    const run = ++this.run;
    const { camera } = this;
    this.isHeld = true;
    this.awaitedLight = undefined;
    this.zoom = "lost";
    log("启动相机");
    try {
      if (camera.isPaused) await camera.resumeCamera();
      else {
        log("相机未初始化，开始初始化");
        await camera.initializeCamera();
      }
      log("相机恢复成功");
    } catch (error) {
      logFailure("相机恢复失败", error);
    }
    if (run !== this.run) return;
    if (!camera.isCameraReady) {
      this.awaitedLight = flashMode;
      return;
    }
    this.followZoom();
    await this.setFlashMode(flashMode, "恢复");
  }

  async stop() {
    if (!this.isHeld) return;
    const run = ++this.run;
    this.isHeld = false;
    this.awaitedLight = undefined;
    await this.setFlashMode("off", "关闭");
    if (run !== this.run) return;
    try {
      await this.camera.pauseCamera();
      log("相机已暂停");
    } catch (error) {
      logFailure("暂停相机失败", error);
    }
  }

  /** Whether it worked. */
  async setFlashMode(mode: FlashMode, why: keyof typeof flashLines) {
    const { done, failed } = flashLines[why];
    try {
      await this.camera.setFlashMode(mode);
      log(() => done(mode));
      return true;
    } catch (error) {
      logFailure(failed, error);
      return false;
    }
  }

  private lightUp() {
    const light = this.awaitedLight;
    if (light === undefined || !this.camera.isCameraReady) return;
    this.awaitedLight = undefined;
    void this.setFlashMode(light, "恢复");
  }

  private followZoom() {
    const { camera } = this;
    if (!this.isHeld) return;
    if (camera.lensDirection !== this.lens) {
      this.lens = camera.lensDirection;
      this.savedZoomLevel = 1;
    }
    if (!camera.isCameraReady) this.zoom = "lost";
    else if (this.zoom === "lost") void this.restoreZoom();
    else if (this.zoom === "kept") this.savedZoomLevel = camera.chosenZoom;
  }

  private async restoreZoom() {
    const level = this.savedZoomLevel;
    this.zoom = "returning";
    log(() => `恢复变焦级别: ${printedReal(level)}`);
    try {
      if (level !== this.camera.currentZoom) await this.camera.setZoomLevel(level);
      log(() => `变焦级别恢复成功: ${printedReal(level)}`);
    } catch (error) {
      logFailure("变焦级别恢复失败", error);
    }
    if (this.zoom === "returning") this.zoom = "kept";
  }
}
