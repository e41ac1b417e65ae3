import { makeDeviceException } from "../../core/app-exception.ts";
import { AppInFront } from "../../core/app-in-front.ts";
import type { Shown } from "../../core/shown.ts";
import { WishFollower } from "../../core/wish-follower.ts";
import type { CameraDescription, FlashMode, FrameListener, LensDirection } from "../../platform/camera.ts";
import { cameraAccessDenied } from "../../platform/camera.ts";
import { PlatformError } from "../../platform/channels.ts";
import type { FrameMeasure } from "../../platform/frames/frame-measures.ts";
import type { Platform } from "../../platform/platform.ts";
import type { VideoStabilizationMode } from "./camera-controller.ts";
import { CameraInUse } from "./camera-in-use.ts";
import { log, logFailure } from "./camera-log.ts";
import { initializedController } from "./controls/controlled-camera.ts";
import { isHuaweiOrHonorDevice } from "./controls/is-huawei-or-honor-device.ts";
import type { ZoomPreset } from "./controls/zoom-preset.ts";
import { photoOptionsFor, printTakePictureOptions, type TakePictureOptions } from "./photo-options.ts";

type CameraPlatform = Pick<Platform, "cameras" | "channels" | "system" | "device">;
type Wish = LensDirection | "dark";

const deviceDegrees = { portraitUp: 0, landscapeLeft: 90, portraitDown: 180, landscapeRight: 270 } as const;
/** Whoever only looks at another app for a moment doesn't start the camera twice. */
const foregroundDelay = 500;
const shortestPause = 500;
const longestPause = 8000;

const isRefusal = (error: unknown) => error instanceof PlatformError && error.code === cameraAccessDenied;
const isTimeOut = (error: unknown) => ["TimeLimitError", "TimeoutError"].includes((error as Error).name);

/** The one owner of the phone's camera: every screen, agent and detection looks through this. */
export class CameraService {
  private readonly camera: CameraInUse;
  private readonly follower = new WishFollower<Wish>("dark", {
    reach: (wish, signal) => this.reach(wish, signal),
    pauseAfter: (failures) => Math.min(shortestPause * 2 ** (failures - 1), longestPause),
  });
  private asked: "open" | "paused" | undefined;
  private wantedLens: LensDirection = "back";
  private isDisposed = false;
  /** The camera is being brought to the latest wish; else it is there, or rests after a failure. */
  private isTrying = false;
  /** How the next try ends. */
  private nextEnd = Promise.withResolvers<void>();
  /** A photo or a change of the lens runs. */
  private operationInProgress = false;
  private frameListeners = 0;
  private foregroundTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly endings: readonly (() => void)[];

  constructor(
    private readonly platform: CameraPlatform,
    private readonly app: Shown = new AppInFront(platform.system),
  ) {
    const { cameras, channels } = platform;
    this.camera = new CameraInUse(cameras, channels, () => this.selfHeal("相机已断开"));
    this.endings = [
      app.onChange((isShown) => (isShown ? this.enterForeground() : this.enterBackground())),
      cameras.frames.onSilence(() => this.selfHeal("长时间无帧，执行重置自愈")),
    ];
  }

  get controller() {
    return this.camera.controller;
  }
  get isInitialized() {
    return this.camera.isInitialized;
  }
  get isCameraReady() {
    return this.camera.isReady;
  }
  get isPaused() {
    return this.camera.isPaused;
  }
  /** Which lens is really in use. */
  get lensDirection() {
    return this.camera.lensDirection;
  }

  /** Hears when something that screens show of the camera has changed. */
  onChange = (listener: () => void) => this.camera.changes.add(listener);
  /** Goes up with each change. */
  get changeCount() {
    return this.camera.changeCount;
  }
  get cameraEvents() {
    return this.camera.events;
  }

  /** Everything that opens or closes the camera only changes what this looks at. */
  private follow() {
    clearTimeout(this.foregroundTimer);
    const mayBeOpen = this.asked === "open" && this.app.isShown && !this.isDisposed;
    if (!mayBeOpen && this.follower.wish !== "dark") this.camera.setPaused(true);
    this.follower.want(mayBeOpen ? this.wantedLens : "dark");
  }

  private async reach(wish: Wish, signal: AbortSignal) {
    this.isTrying = true;
    try {
      await this.camera.close();
      if (wish !== "dark") {
        // A phone without the wanted lens stays with the one that it has.
        await this.camera.open(wish, signal);
        this.camera.setPaused(false);
        this.camera.notify();
      }
      if (!signal.aborted) this.endTry((end) => end.resolve());
    } catch (error) {
      if (signal.aborted) return;
      this.endTry((end) => end.reject(error));
      if (!isRefusal(error)) throw error;
      // Asking again and again for the permission would only annoy.
      this.asked = undefined;
      this.follow();
    }
  }

  private endTry(tell: (end: PromiseWithResolvers<void>) => void) {
    this.isTrying = false;
    const end = this.nextEnd;
    this.nextEnd = Promise.withResolvers();
    end.promise.catch(() => {}); // nobody may be waiting
    tell(end);
  }

  /** Fails with the next try, while the camera is tried again for as long as it is wanted. */
  private async openNow() {
    if (this.isTrying) log("相机正在初始化中，等待完成...");
    this.follow();
    if (this.follower.isReached) return;
    if (!this.isTrying) this.follower.lost();
    await this.nextEnd.promise;
  }

  /** Ends without a camera when a pause or the background came between: ask `isCameraReady`. */
  async initializeCamera() {
    if (this.camera.isInitialized || this.isDisposed) return;
    // Whoever paused it resumes it, and nobody else.
    if (this.asked === "paused") return log("相机已暂停，等待恢复");
    this.asked = "open";
    await this.openNow();
  }

  async pauseCamera() {
    if (this.asked !== "open") return;
    log("暂停相机");
    this.asked = "paused";
    this.follow();
    this.camera.letGo();
    if (!this.follower.isReached) await this.nextEnd.promise.catch(() => {}); // resumed meanwhile, and failed
  }

  async resumeCamera() {
    if (!this.camera.isPaused) return log("相机未暂停，无需恢复");
    log("恢复相机");
    this.asked = "open";
    try {
      await this.openNow();
      if (!this.camera.isInitialized) {
        log("相机恢复失败 - 初始化状态异常");
        throw makeDeviceException("相机初始化失败", { code: "CAMERA_NOT_AVAILABLE" });
      }
      log("相机恢复成功");
    } catch (error) {
      logFailure("恢复相机失败", error);
      throw error;
    }
  }

  async waitForInitialization() {
    if (this.isCameraReady) return true;
    if (!this.isTrying) {
      log("waitForInitialization - future 为 null");
      return false;
    }
    try {
      await this.nextEnd.promise;
      return this.isCameraReady;
    } catch (error) {
      logFailure("waitForInitialization 失败", error);
      return false;
    }
  }

  private enterBackground() {
    log("应用进入后台");
    log(() => `进入后台前相机活跃状态: ${this.asked === "open"}`);
    this.follow();
  }

  private enterForeground() {
    log("应用回到前台");
    if (this.asked !== "open") return log("进入后台前相机未活跃，跳过恢复");
    this.foregroundTimer = setTimeout(() => {
      log("开始恢复相机");
      this.follow();
    }, foregroundDelay);
  }

  private selfHeal(reason: string) {
    if (this.follower.wish === "dark") return;
    log(() => `${reason}，尝试重新启动`);
    log("强制重新初始化相机");
    this.camera.setPaused(true);
    this.follower.lost();
  }

  dispose() {
    this.isDisposed = true;
    for (const end of this.endings) end();
    this.follow();
  }

  async getAvailableCameras() {
    if (this.camera.availableCameras.length === 0) {
      this.camera.availableCameras = await this.platform.cameras.available();
    }
    return this.camera.availableCameras;
  }

  get hasFrontAndBackCamera() {
    const lenses = this.camera.availableCameras.map(({ lensDirection }) => lensDirection);
    return lenses.includes("front") && lenses.includes("back");
  }

  /** Never fails: `lensDirection` tells which lens is in use afterwards. */
  async switchLens({ lensDirection }: CameraDescription) {
    if (this.follower.wish === "dark") return;
    if (this.operationInProgress) return log("相机操作正在进行中，跳过镜头切换");
    this.operationInProgress = true;
    const former = this.wantedLens;
    this.camera.publish("CameraSwitchStartEvent");
    log("发布镜头切换开始事件");
    // A lens may need a second try, since the other one has only just been closed.
    for (const lens of [lensDirection, lensDirection, former]) {
      this.wantedLens = lens;
      try {
        await this.openNow();
        log("镜头切换成功");
        break;
      } catch (error) {
        logFailure("镜头切换失败，尝试重新初始化", error);
      }
    }
    this.operationInProgress = false;
    this.camera.publish("CameraSwitchCompleteEvent");
    log("发布镜头切换完成事件");
  }

  /** The photo's path; nothing while another photo or a change of the lens runs. */
  async takePicture(options?: TakePictureOptions): Promise<string | undefined> {
    if (this.operationInProgress) {
      log("相机操作正在进行中，无法拍照");
      return undefined;
    }
    const controller = initializedController(this.camera);
    this.operationInProgress = true;
    const start = performance.now();
    try {
      const { previewSize } = controller;
      if (!options && previewSize) log(() => `默认拍照参数 - 预览尺寸: ${previewSize.width}x${previewSize.height}`);
      const wanted = options ?? photoOptionsFor(previewSize);
      log(() => `拍照开始 (options: ${printTakePictureOptions(wanted)})`);
      const path = await controller.takePictureWithOptions(wanted);
      log(() => `拍照成功 耗时: ${Math.round(performance.now() - start)}ms`);
      return path;
    } catch (error) {
      logFailure("拍照失败", error);
      if (isTimeOut(error) && controller === this.camera.controller) this.selfHeal("拍照超时");
      throw error;
    } finally {
      this.operationInProgress = false;
    }
  }

  /** Hears of each frame, with the measures asked for. Frames run while somebody listens or pulls. */
  onFrame(listener: FrameListener, measures?: readonly FrameMeasure[]): () => void {
    const stop = this.platform.cameras.frames.onFrame((frame) => {
      try {
        listener(frame);
      } catch (error) {
        logFailure("ImageStream监听者处理失败", error);
      }
    }, measures);
    if (this.frameListeners++ === 0) log("ImageStream已启动");
    log(() => `添加ImageStream监听者，当前监听者数量: ${this.frameListeners}`);
    let isListening = true;
    return () => {
      if (!isListening) return;
      isListening = false;
      stop();
      this.frameListeners--;
      log(() => `移除ImageStream监听者，剩余监听者数量: ${this.frameListeners}`);
      if (this.frameListeners === 0) log("ImageStream已停止");
    };
  }

  /** For a `FramePull` in an engine's worker: hand it over with a call. It outlives each closing of the camera. */
  connectFrames = () => this.platform.cameras.frames.connect();
  /** Keeps a frame readable for engines. Answers the way to give it back; nothing when the frame had gone already. */
  keep = (id: number) => this.platform.cameras.frames.keep(id);
  /** A kept frame as "data:image/jpeg;base64,…", made beside the page's own thread. */
  toJpeg = (id: number) => this.platform.cameras.frames.toJpeg(id);

  /** How far a frame has to be turned clockwise to stand upright. */
  get imageRotationDegrees() {
    const { controller, isReady } = this.camera;
    if (!controller || !isReady) return 0;
    const { sensorOrientation, lensDirection } = controller.description;
    const device = deviceDegrees[controller.deviceOrientation];
    return (sensorOrientation + (lensDirection === "front" ? device : 360 - device)) % 360;
  }

  get minZoom() {
    return this.camera.zoom.minZoom;
  }
  get maxZoom() {
    return this.camera.zoom.maxZoom;
  }
  get effectiveMaxZoom() {
    return this.camera.zoom.effectiveMaxZoom;
  }
  get currentZoom() {
    return this.camera.zoom.currentZoom;
  }
  get chosenZoom() {
    return this.camera.zoom.chosenZoom;
  }
  get currentPreset() {
    return this.camera.zoom.currentPreset;
  }
  get zoomPresets() {
    return this.camera.zoom.zoomPresets;
  }
  zoomForPreset = (preset: ZoomPreset) => this.camera.zoom.zoomForPreset(preset);
  nearestZoomPreset = (zoom: number) => this.camera.zoom.nearestZoomPreset(zoom);
  setZoomLevel = (zoom: number) => this.camera.zoom.setZoomLevel(zoom);
  setMainCameraBaseZoom = () => this.camera.zoom.setMainCameraBaseZoom();
  returnZoom = () => this.camera.zoom.returnZoom();
  getMinZoomLevel = () => this.camera.zoom.getMinZoomLevel();
  getMaxZoomLevel = () => this.camera.zoom.getMaxZoomLevel();

  get appliedFlashMode() {
    return this.camera.flash.appliedFlashMode;
  }
  get desiredFlashMode() {
    return this.camera.flash.desiredFlashMode;
  }
  setFlashMode = (mode: FlashMode) => this.camera.flash.setFlashMode(mode);

  setExposureCompensation = (offset: number) => this.camera.exposure.setExposureCompensation(offset);
  getMinExposureCompensation = () => this.camera.exposure.getMinExposureCompensation();
  getMaxExposureCompensation = () => this.camera.exposure.getMaxExposureCompensation();
  resetToAutoExposure = () => this.camera.exposure.resetToAutoExposure();
  setIso = (iso: number) => this.camera.exposure.setIso(iso);
  setExposureTime = (nanoseconds: number) => this.camera.exposure.setExposureTime(nanoseconds);
  getIsoRange = () => this.camera.exposure.getIsoRange();
  getExposureTimeRange = () => this.camera.exposure.getExposureTimeRange();
  acquireExposureLock = () => this.camera.exposure.acquireExposureLock();
  releaseExposureLock = () => this.camera.exposure.releaseExposureLock();

  get lightLevel() {
    return this.camera.light.lightLevel;
  }
  get ev100Average() {
    return this.camera.light.ev100Average;
  }
  get isLowLight() {
    return this.camera.light.isLowLight;
  }
  get lowLightChanges() {
    return this.camera.light.lowLightChanges;
  }
  getExposureInfo = () => this.camera.light.getExposureInfo();

  get stabilizationMode() {
    return this.camera.stabilization.stabilizationMode;
  }
  get supportedStabilizationModes() {
    return this.camera.stabilization.supportedStabilizationModes;
  }
  isVideoStabilizationSupported = () => this.camera.stabilization.isVideoStabilizationSupported();
  setVideoStabilization = (mode: VideoStabilizationMode) => this.camera.stabilization.setVideoStabilization(mode);

  isHuaweiOrHonorDevice = () => isHuaweiOrHonorDevice(this.platform.device);
}
