import type { CameraDescription, Cameras, LensDirection } from "../../platform/camera.ts";
import type { Channels } from "../../platform/channels.ts";
import { Listeners } from "../../platform/listeners.ts";
import { CameraController } from "./camera-controller.ts";
import type { CameraEvent } from "./camera-event.ts";
import { log, logFailure } from "./camera-log.ts";
import type { ControlledCamera } from "./controls/controlled-camera.ts";
import { ExposureControl } from "./controls/exposure-control.ts";
import { FlashControl } from "./controls/flash-control.ts";
import { LightMeter } from "./controls/light-meter.ts";
import { StabilizationControl } from "./controls/stabilization-control.ts";
import { ZoomControl } from "./controls/zoom-control.ts";

/** The one camera that is open, its controls, and what everybody who shows it hears. */
export class CameraInUse implements ControlledCamera {
  controller?: CameraController | undefined;
  isInitialized = false;
  /** Paused, or being put right. */
  isPaused = false;
  availableCameras: readonly CameraDescription[] = [];
  /** The lens in use, or the last one. */
  lensDirection: LensDirection = "back";

  readonly flash = new FlashControl(this);
  readonly zoom = new ZoomControl(this);
  readonly exposure = new ExposureControl(this);
  readonly stabilization = new StabilizationControl(this);
  readonly light: LightMeter;
  readonly events = new Listeners<CameraEvent>();
  readonly changes = new Listeners<void>();
  changeCount = 0;

  constructor(
    private readonly cameras: Cameras,
    private readonly channels: Channels,
    private readonly lost: () => void,
  ) {
    this.light = new LightMeter(this, channels);
  }

  get isReady() {
    return this.isInitialized && this.controller?.isInitialized === true && !this.isPaused;
  }

  notify() {
    this.changeCount++;
    this.changes.tell();
  }

  publish(type: CameraEvent["type"]) {
    this.events.tell({ type, timestamp: new Date() });
  }

  setPaused(isPaused: boolean) {
    if (isPaused === this.isPaused) return;
    this.isPaused = isPaused;
    this.publish(isPaused ? "CameraPauseEvent" : "CameraResumeEvent");
    this.notify();
  }

  /** Leaves nothing open when it fails, or when nobody wants the camera any more. */
  async open(lens: LensDirection, signal: AbortSignal) {
    log("开始初始化相机");
    try {
      this.availableCameras = await this.cameras.available();
      signal.throwIfAborted();
      const controller = new CameraController(this.cameras, this.channels, this.choose(lens), this.lost);
      this.controller = controller;
      log(() => `选择相机: ${controller.description.name} (${controller.description.lensDirection})`);
      log("开始初始化控制器");
      await controller.initialize();
      log("控制器初始化完成");
      signal.throwIfAborted();
      await this.setUp(controller);
      signal.throwIfAborted();
      log("相机初始化成功");
    } catch (error) {
      if (!signal.aborted) logFailure("相机初始化失败", error);
      await this.close();
      throw error;
    }
  }

  private choose(lens: LensDirection) {
    const camera =
      this.availableCameras.find(({ lensDirection }) => lensDirection === lens) ??
      this.availableCameras.find(({ lensDirection }) => lensDirection === "back") ??
      this.availableCameras[0];
    if (!camera) throw new Error("没有可用的相机");
    return camera;
  }

  /** Whatever somebody holds of the camera is there again after each opening. */
  private async setUp(controller: CameraController) {
    const { lensDirection } = controller.description;
    if (lensDirection !== this.lensDirection) {
      this.lensDirection = lensDirection;
      this.zoom.reset();
      this.stabilization.reset();
      this.light.reset();
      log("停止监听对焦状态");
    }
    controller.setAutoFocus().catch((error: unknown) => logFailure("设置对焦模式失败", error));
    try {
      await controller.lockCaptureOrientation("portraitUp");
      log("相机方向已锁定为竖屏");
    } catch (error) {
      logFailure("锁定相机方向失败", error);
    }
    await this.flash.putBack(controller);
    await this.zoom.putBack(controller);
    await this.exposure.putBack(controller);
    await this.stabilization.putBack(controller);
    this.isInitialized = controller.isInitialized;
  }

  /** Who paused the camera holds nothing of it any more: the next one begins with the ordinary picture. */
  letGo() {
    this.zoom.reset();
    this.stabilization.reset();
    this.exposure.letGo();
  }

  /** Its light is out when this ends. Never fails. */
  async close() {
    const { controller } = this;
    this.controller = undefined;
    this.isInitialized = false;
    await controller?.dispose().catch((error: unknown) => logFailure("清理旧控制器时出错", error));
  }
}
