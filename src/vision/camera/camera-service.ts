import { makeDeviceException } from "../../core/app-exception.ts";
import type { CameraDescription, FlashMode } from "../../platform/camera.ts";
import type { Platform } from "../../platform/platform.ts";
import type { VideoStabilizationMode } from "./camera-controller.ts";
import { CameraInUse } from "./camera-in-use.ts";
import { CameraLifecycle } from "./camera-lifecycle.ts";
import { log, logFailure } from "./camera-log.ts";
import { ExposureControl } from "./controls/exposure-control.ts";
import { isHuaweiOrHonorDevice } from "./controls/is-huawei-or-honor-device.ts";
import type { ZoomPreset } from "./controls/zoom-preset.ts";
import type { FrameListener } from "./frames/image-stream-hub.ts";
import { switchLens } from "./lens-switch.ts";
import { photoOptionsFor, printTakePictureOptions, type TakePictureOptions } from "./photo-options.ts";

type CameraPlatform = Pick<Platform, "cameras" | "channels" | "system" | "device">;

const deviceDegrees = { portraitUp: 0, landscapeLeft: 90, portraitDown: 180, landscapeRight: 270 } as const;

/** The one owner of the phone's camera: every screen, agent and detection looks through this. */
export class CameraService {
  private readonly camera: CameraInUse;
  private readonly lifecycle: CameraLifecycle;
  private readonly exposure: ExposureControl;
  private readonly stopObserving: () => void;

  constructor(private readonly platform: CameraPlatform) {
    const { cameras, channels, system } = platform;
    this.camera = new CameraInUse(cameras, channels, () => void this.lifecycle.selfHeal("相机已断开"));
    this.lifecycle = new CameraLifecycle(this.camera);
    this.exposure = new ExposureControl(this.camera);
    this.stopObserving = system.onLifecycleChange(this.handleAppLifecycleChange);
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

  /** Ends without a camera when a pause or the background came between: ask `isCameraReady`. */
  initializeCamera = () => this.lifecycle.initialize();
  pauseCamera = () => this.lifecycle.pause();
  resumeCamera = () => this.lifecycle.resume();
  handleAppLifecycleChange: CameraLifecycle["handleAppLifecycleChange"] = (state) => {
    this.lifecycle.handleAppLifecycleChange(state);
    if (state === "detached") this.stopObserving();
  };

  async waitForInitialization() {
    if (this.isCameraReady) return true;
    const { initFuture } = this.camera;
    if (!initFuture) {
      log("waitForInitialization - future 为 null");
      return false;
    }
    try {
      await initFuture;
      return this.isCameraReady;
    } catch (error) {
      logFailure("waitForInitialization 失败", error);
      return false;
    }
  }

  dispose() {
    this.stopObserving();
    this.lifecycle.dispose();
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

  switchLens = (target: CameraDescription) =>
    switchLens(this.camera, this.lifecycle.stream, target, (reason) => void this.lifecycle.selfHeal(reason));

  /** The photo's path; nothing while another photo or a change of the lens runs. */
  async takePicture(options?: TakePictureOptions): Promise<string | undefined> {
    const { camera } = this;
    const { controller } = camera;
    if (!camera.isInitialized || !controller) {
      throw makeDeviceException("相机未初始化", { code: "CAMERA_NOT_INITIALIZED" });
    }
    if (camera.operationInProgress) {
      log("相机操作正在进行中，无法拍照");
      return undefined;
    }
    camera.operationInProgress = true;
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
      throw error;
    } finally {
      camera.operationInProgress = false;
    }
  }

  /** Frames run while somebody listens. The answer is for `removeImageStreamListener`. */
  addImageStreamListener = (listener: FrameListener) => this.lifecycle.stream.add(listener);
  removeImageStreamListener = (id: string) => this.lifecycle.stream.remove(id);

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
  get currentPreset() {
    return this.camera.zoom.currentPreset;
  }
  get zoomPresets() {
    return this.camera.zoom.zoomPresets;
  }
  initZoomPresets = () => this.camera.zoom.ensurePresets();
  zoomForPreset = (preset: ZoomPreset) => this.camera.zoom.zoomForPreset(preset);
  nearestZoomPreset = (zoom: number) => this.camera.zoom.nearestZoomPreset(zoom);
  setZoomLevel = (zoom: number) => this.camera.zoom.setZoomLevel(zoom);
  setMainCameraBaseZoom = () => this.camera.zoom.setMainCameraBaseZoom();
  getMinZoomLevel = () => this.camera.zoom.getMinZoomLevel();
  getMaxZoomLevel = () => this.camera.zoom.getMaxZoomLevel();

  get appliedFlashMode() {
    return this.camera.flash.appliedFlashMode;
  }
  get desiredFlashMode() {
    return this.camera.flash.desiredFlashMode;
  }
  setFlashMode = (mode: FlashMode) => this.camera.flash.setFlashMode(mode);
  restoreFlashMode = (mode: FlashMode) => this.camera.flash.restoreFlashMode(mode);

  setExposureCompensation = (offset: number) => this.exposure.setExposureCompensation(offset);
  getMinExposureCompensation = () => this.exposure.getMinExposureCompensation();
  getMaxExposureCompensation = () => this.exposure.getMaxExposureCompensation();
  resetToAutoExposure = () => this.exposure.resetToAutoExposure();
  setIso = (iso: number) => this.exposure.setIso(iso);
  setExposureTime = (nanoseconds: number) => this.exposure.setExposureTime(nanoseconds);
  getIsoRange = () => this.exposure.getIsoRange();
  getExposureTimeRange = () => this.exposure.getExposureTimeRange();
  acquireExposureLock = () => this.exposure.acquireExposureLock();
  releaseExposureLock = () => this.exposure.releaseExposureLock();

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
