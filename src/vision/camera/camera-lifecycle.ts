import { makeDeviceException } from "../../core/app-exception.ts";
import { printed } from "../../core/printed-form.ts";
import { cameraAccessDenied } from "../../platform/camera.ts";
import { PlatformError } from "../../platform/channels.ts";
import type { LifecycleState } from "../../platform/system.ts";
import type { CameraInUse } from "./camera-in-use.ts";
import { log, logFailure } from "./camera-log.ts";
import { delay } from "./delay.ts";
import { ImageStreamHub, type CameraCare } from "./frames/image-stream-hub.ts";

const longestPause = 8000;

const isRefusal = (error: unknown) => error instanceof PlatformError && error.code === cameraAccessDenied;

/**
 * Opens and closes the camera as it was asked for last. A pause, the background and a repair may come at any moment of an
 * opening: each closing calls off what was under way, and whoever waited sees it by `closings`.
 */
export class CameraLifecycle implements CameraCare {
  readonly stream: ImageStreamHub;
  private asked?: "open" | "paused" | undefined;
  private inBackground = false;
  private wasActiveBeforeBackground = false;
  private isDisposed = false;
  private isRepairing = false;
  private failures = 0;
  private foregroundTimer?: ReturnType<typeof setTimeout> | undefined;
  private healTimer?: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly camera: CameraInUse) {
    this.stream = new ImageStreamHub(camera, this);
  }

  private get mayOpen() {
    return this.asked !== "paused" && !this.inBackground && !this.isDisposed;
  }

  private get isWanted() {
    return this.asked === "open" || (this.asked !== "paused" && this.stream.hasListeners);
  }

  /** A paused camera stays closed, whoever else asks for it: `resume` opens it again. */
  async initialize() {
    if (this.camera.isInitialized || this.isDisposed) return;
    if (this.asked === "paused") return log("相机已暂停，等待恢复");
    const { asked } = this;
    this.asked = "open";
    if (this.inBackground) {
      this.wasActiveBeforeBackground = true;
      return;
    }
    clearTimeout(this.healTimer);
    try {
      await this.camera.open();
    } catch (error) {
      // Who refuses the camera is not asked again when the app comes back.
      if (isRefusal(error) && this.asked === "open") this.asked = asked;
      this.healLater(error);
      throw error;
    }
    if (!this.camera.isInitialized) return;
    this.backInUse();
    this.restartStream("重新启动ImageStream");
  }

  private backInUse() {
    clearTimeout(this.healTimer);
    if (!this.camera.isPaused) return;
    this.camera.isPaused = false;
    this.camera.publish("CameraResumeEvent");
    this.camera.notify();
  }

  private markPaused() {
    this.camera.isPaused = true;
    this.camera.publish("CameraPauseEvent");
    this.camera.notify();
  }

  async pause() {
    if (!this.isWanted && !this.camera.initFuture) return;
    this.asked = "paused";
    this.wasActiveBeforeBackground = false;
    await this.suspend();
  }

  /** Light and stream go out, and whatever would bring them back is called off. */
  private async suspend() {
    log("暂停相机");
    await this.close().catch((error: unknown) => logFailure("暂停相机失败", error));
  }

  private close() {
    clearTimeout(this.foregroundTimer);
    clearTimeout(this.healTimer);
    this.isRepairing = false;
    this.stream.stop();
    const closed = this.camera.close();
    this.markPaused();
    return closed;
  }

  async resume() {
    if (!this.camera.isPaused) return log("相机未暂停，无需恢复");
    log("恢复相机");
    this.asked = "open";
    this.wasActiveBeforeBackground = this.inBackground;
    const { closings } = this.camera;
    clearTimeout(this.healTimer);
    try {
      if (this.mayOpen) await this.camera.open();
      if (!this.camera.isInitialized) {
        log("相机恢复失败 - 初始化状态异常");
        throw makeDeviceException("相机初始化失败", { code: "CAMERA_NOT_AVAILABLE" });
      }
      log("相机恢复成功");
      this.backInUse();
      this.restartStream("重新启动ImageStream");
    } catch (error) {
      logFailure("恢复相机失败", error);
      if (closings === this.camera.closings) {
        this.markPaused();
        this.healLater(error);
      }
      throw error;
    }
  }

  private restartStream(line: string) {
    if (!this.stream.hasListeners || this.stream.isRunning) return;
    log(line);
    void this.stream.start();
  }

  handleAppLifecycleChange = (state: LifecycleState) => {
    log(() => `应用生命周期变化: ${state}`);
    if (state === "detached") {
      log("应用被销毁");
      this.dispose();
    } else if (state === "resumed") this.enterForeground();
    else this.enterBackground();
  };

  private enterBackground() {
    if (this.inBackground) return log("应用已进入后台，跳过重复处理");
    log("应用进入后台");
    this.wasActiveBeforeBackground = this.isWanted;
    this.inBackground = true;
    log(() => `进入后台前相机活跃状态: ${this.wasActiveBeforeBackground}`);
    if (this.isWanted || this.camera.initFuture) void this.suspend();
  }

  private enterForeground() {
    log("应用回到前台");
    if (!this.inBackground) return;
    this.inBackground = false;
    if (!this.wasActiveBeforeBackground) return log("进入后台前相机未活跃，跳过恢复");
    clearTimeout(this.foregroundTimer);
    this.foregroundTimer = setTimeout(() => void this.recover(), 500);
  }

  private async recover() {
    this.wasActiveBeforeBackground = false;
    const { closings, initFuture } = this.camera;
    if (initFuture) {
      log("检测到初始化进行中，等待完成");
      try {
        await initFuture;
        if (closings !== this.camera.closings) return;
        log("初始化已由其他路径完成，跳过重置");
        this.backInUse();
        return this.restartStream("相机正常，只启动ImageStream");
      } catch (error) {
        log(() => `其他路径初始化失败(${printed(error)})，继续重置流程`);
      }
      if (closings !== this.camera.closings) return;
    }
    log("开始恢复相机");
    await this.resetForForeground();
    this.camera.notify();
  }

  private async resetForForeground() {
    log("后台返回前台专用重置");
    log("设置重置状态为 true");
    const isOurs = this.startRepair();
    try {
      log("等待系统释放相机资源...");
      await delay(800);
      if (!isOurs()) return;
      log("开始重新初始化相机");
      await this.camera.open();
      if (!isOurs()) return;
      log("后台返回前台重置成功");
      const { desiredFlashMode } = this.camera.flash;
      if (desiredFlashMode) {
        await this.camera.flash.restoreFlashMode(desiredFlashMode);
        log(() => `后台返回前台恢复闪光灯状态: FlashMode.${desiredFlashMode}`);
      }
      if (!isOurs()) return;
      this.backInUse();
      await this.camera.zoom.ensurePresets();
      this.camera.notify();
      if (!this.stream.hasListeners || this.stream.isActive) return;
      await delay(600);
      if (isOurs()) void this.stream.start();
    } catch (error) {
      logFailure("后台返回前台重置失败", error);
      if (isOurs()) this.healLater(error);
    } finally {
      if (isOurs()) this.isRepairing = false;
      log("重置状态已清除为 false");
    }
  }

  /** Closes what there is. The answer tells whether nobody has closed the camera since. */
  private startRepair() {
    this.close().catch((error: unknown) => logFailure("清理旧控制器时出错", error));
    this.isRepairing = true;
    const { closings } = this.camera;
    return () => closings === this.camera.closings;
  }

  /** One at a time, and only for a camera that may be open. */
  async selfHeal(reason: string) {
    if (!this.mayOpen || this.isRepairing) return;
    log(() => `${reason}，尝试重新启动`);
    log("强制重新初始化相机");
    const isOurs = this.startRepair();
    try {
      await delay(1500);
      if (!isOurs()) return;
      await this.camera.open();
      if (!isOurs()) return;
      log("强制重新初始化成功");
      this.asked = "open";
      this.backInUse();
      if (this.stream.hasListeners) await this.stream.start();
      else this.failures = 0;
    } catch (error) {
      if (!isOurs()) return;
      logFailure("强制重新初始化失败", error);
      this.healLater(error);
    } finally {
      if (isOurs()) this.isRepairing = false;
    }
  }

  healLater(error: unknown) {
    // Asking again and again for a permission would only annoy.
    if (isRefusal(error)) return;
    const pause = Math.min(500 * 2 ** this.failures++, longestPause);
    clearTimeout(this.healTimer);
    this.healTimer = setTimeout(() => this.isWanted && void this.selfHeal("启动失败后重试"), pause);
  }

  framesArrived() {
    this.failures = 0;
  }

  dispose() {
    this.isDisposed = true;
    this.asked = undefined;
    clearTimeout(this.foregroundTimer);
    clearTimeout(this.healTimer);
    this.stream.stop();
    this.stream.clear();
    this.camera.close().catch((error: unknown) => logFailure("清理旧控制器时出错", error));
  }
}
