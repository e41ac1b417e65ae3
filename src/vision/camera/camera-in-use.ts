import type { CameraDescription, Cameras, LensDirection } from "../../platform/camera.ts";
import type { Channels } from "../../platform/channels.ts";
import { Listeners } from "../../platform/listeners.ts";
import { CameraController } from "./camera-controller.ts";
import type { CameraEvent } from "./camera-event.ts";
import { log, logFailure } from "./camera-log.ts";
import type { ControlledCamera } from "./controls/controlled-camera.ts";
import { FlashControl } from "./controls/flash-control.ts";
import { LightMeter } from "./controls/light-meter.ts";
import { StabilizationControl } from "./controls/stabilization-control.ts";
import { ZoomControl } from "./controls/zoom-control.ts";

/** The one camera that is open or being opened, and what goes on with it. */
export class CameraInUse implements ControlledCamera {
  controller?: CameraController | undefined;
  isInitialized = false;
  /** Paused, or being put right. */
  isPaused = false;
  /** A photo or a change of the lens runs. */
  operationInProgress = false;
  /** The opening under way or last finished. It ends without a camera when it was called off. */
  initFuture?: Promise<void> | undefined;
  availableCameras: readonly CameraDescription[] = [];
  /** The lens that is really in use. */
  lensDirection: LensDirection = "back";
  /** The lens that the next opening takes. */
  wantedLens: LensDirection = "back";
  /** Goes up with every closing: whoever waited compares it to see whether the camera is still theirs. */
  closings = 0;
  private closed: Promise<unknown> = Promise.resolve();

  readonly flash = new FlashControl(this);
  readonly zoom = new ZoomControl(this);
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

  /** Waits for an opening under way; when that fails, the first who waited tries again. */
  async open() {
    const { closings } = this;
    while (!this.isInitialized && this.initFuture) {
      log("相机正在初始化中，等待完成...");
      try {
        await this.initFuture;
      } catch (error) {
        logFailure("等待初始化完成时出错", error);
      }
      if (closings !== this.closings) return;
    }
    if (!this.isInitialized) await this.build();
  }

  private build() {
    const opening = this.openCamera();
    this.initFuture = opening;
    return opening;
  }

  private async openCamera() {
    const { closings } = this;
    const isCalledOff = () => closings !== this.closings;
    log("开始初始化相机");
    try {
      // A phone opens one camera at a time.
      await this.closed;
      if (isCalledOff()) return;
      this.availableCameras = await this.cameras.available();
      if (isCalledOff()) return;
      const controller = new CameraController(this.cameras, this.channels, this.choose(), this.lost);
      this.controller = controller;
      log(() => `选择相机: ${controller.description.name} (${controller.description.lensDirection})`);
      log("开始初始化控制器");
      await controller.initialize();
      log("控制器初始化完成");
      if (isCalledOff()) return;
      await this.setUp(controller);
      for (let camera = this.choose(); !isCalledOff() && camera !== controller.description; camera = this.choose()) {
        // Somebody has asked for the other lens meanwhile.
        await controller.setDescription(camera);
        await this.setUp(controller);
      }
      if (isCalledOff()) return;
      this.lensDirection = this.wantedLens = controller.description.lensDirection;
      this.isInitialized = true;
      log("相机初始化成功");
      this.notify();
    } catch (error) {
      if (isCalledOff()) return;
      logFailure("相机初始化失败", error);
      this.initFuture = undefined;
      this.drop().catch((failure: unknown) => logFailure("清理旧控制器时出错", failure));
      throw error;
    }
  }

  private async setUp(controller: CameraController) {
    controller.setAutoFocus().catch((error: unknown) => logFailure("设置对焦模式失败", error));
    await this.lockPortrait(controller, "相机方向已锁定为竖屏", "锁定相机方向失败");
    await this.flash.applyTo(controller);
    await this.zoom.readPresets();
  }

  private choose() {
    const camera =
      this.availableCameras.find(({ lensDirection }) => lensDirection === this.wantedLens) ??
      this.availableCameras.find(({ lensDirection }) => lensDirection === "back") ??
      this.availableCameras[0];
    if (!camera) throw new Error("没有可用的相机");
    return camera;
  }

  async lockPortrait(controller: CameraController, done: string, failed: string) {
    try {
      await controller.lockCaptureOrientation("portraitUp");
      log(done);
    } catch (error) {
      logFailure(failed, error);
    }
  }

  /** Calls off an opening, too. Ends when the light is out. */
  close() {
    this.closings++;
    this.isInitialized = false;
    this.initFuture = undefined;
    return this.drop();
  }

  private drop() {
    const { controller } = this;
    this.controller = undefined;
    const dropped = Promise.resolve(controller?.dispose());
    this.closed = Promise.allSettled([this.closed, dropped]);
    return dropped;
  }

  /** What a change of the lens leaves behind. */
  async changedTo(camera: CameraDescription) {
    this.lensDirection = this.wantedLens = camera.lensDirection;
    await this.zoom.readPresets();
    this.stabilization.reset();
    this.light.reset();
    log("停止监听对焦状态");
  }
}
