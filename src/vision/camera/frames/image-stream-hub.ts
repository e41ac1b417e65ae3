import { printed } from "../../../core/printed-form.ts";
import type { FrameEvent } from "../../../platform/camera.ts";
import { MissingPluginError } from "../../../platform/channels.ts";
import type { CameraInUse } from "../camera-in-use.ts";
import { log, logFailure } from "../camera-log.ts";
import { delay } from "../delay.ts";
import { cameraFrameFromEvent, type CameraFrame } from "./camera-frame.ts";

export type FrameListener = (frame: CameraFrame) => void;

/** Who puts the camera right when its frames don't come. */
export interface CameraCare {
  selfHeal(reason: string): Promise<void>;
  /** Heals after a pause that grows from failure to failure. */
  healLater(error: unknown): void;
  framesArrived(): void;
}

type TimerName = "stopStream" | "startupGuard" | "firstFrame" | "noFrame";

/** One stream of frames for everybody who wants them. It runs while somebody listens. */
export class ImageStreamHub {
  isActive = false;
  private frameListeners = new Map<string, FrameListener>();
  private lastListener = 0;
  /** The start under way; another one, or none, once it has been called off. */
  private starting?: object | undefined;
  private lastFrameTime?: number | undefined;
  private timers: Partial<Record<TimerName, ReturnType<typeof setTimeout>>> = {};

  constructor(
    private readonly camera: CameraInUse,
    private readonly care: CameraCare,
  ) {}

  get hasListeners() {
    return this.frameListeners.size > 0;
  }

  /** Or about to. */
  get isRunning() {
    return this.isActive || this.starting !== undefined;
  }

  add(listener: FrameListener) {
    const id = `${Date.now()}${++this.lastListener}`;
    this.frameListeners.set(id, listener);
    this.cancel("stopStream");
    if (this.frameListeners.size === 1 && !this.isActive) {
      void this.start();
      this.after("startupGuard", 8000, () => {
        if (this.hasListeners && (!this.isActive || this.lastFrameTime === undefined)) {
          void this.care.selfHeal("启动保底检查 - 流未启动或无帧");
        }
      });
    }
    log(() => `添加ImageStream监听者，当前监听者数量: ${this.frameListeners.size}`);
    return id;
  }

  remove(id: string) {
    this.frameListeners.delete(id);
    log(() => `移除ImageStream监听者，剩余监听者数量: ${this.frameListeners.size}`);
    if (this.hasListeners) return;
    this.cancel("startupGuard");
    if (this.isActive) this.stopSoon();
  }

  clear() {
    this.frameListeners.clear();
  }

  /** A screen that hands over to another one keeps the stream running. */
  private stopSoon() {
    this.after("stopStream", 2000, () => this.stop());
  }

  /** Never fails: a start that does is tried again for as long as somebody listens. */
  async start() {
    if (this.isActive || this.starting) return;
    const start = (this.starting = {});
    const isCalledOff = () => this.starting !== start;
    try {
      const controller = await this.waitForController(isCalledOff);
      if (isCalledOff()) return;
      if (!controller) return log("启动ImageStream时控制器仍为空，放弃本次启动");
      if (!controller.isInitialized) await this.camera.initFuture;
      if (!isCalledOff()) await delay(300);
      await controller.opening; // the lens may be changing
      if (isCalledOff()) return;
      controller.startImageStream(this.dispatch, (error) => this.failed(error));
      this.isActive = true;
      log("ImageStream已启动");
      this.watch();
      // All may have left while it started.
      if (!this.hasListeners) this.stopSoon();
    } catch (error) {
      if (!isCalledOff()) this.failed(error);
    } finally {
      if (!isCalledOff()) this.starting = undefined;
    }
  }

  private async waitForController(isCalledOff: () => boolean) {
    if (!this.camera.controller) log("等待控制器初始化以启动ImageStream...");
    for (let look = 0; look < 50 && !this.camera.controller && !isCalledOff(); look++) await delay(40);
    return this.camera.controller;
  }

  private failed(error: unknown) {
    const isUnanswered = error instanceof MissingPluginError || String(error).includes("MissingPluginException");
    log(() => `启动ImageStream失败${isUnanswered ? "(MissingPluginException)" : ""}: ${printed(error)}`);
    this.stop();
    this.care.healLater(error);
  }

  private dispatch = (event: FrameEvent) => {
    if (this.lastFrameTime === undefined) this.care.framesArrived();
    this.lastFrameTime = Date.now();
    const frame = cameraFrameFromEvent(event);
    for (const listener of [...this.frameListeners.values()]) {
      try {
        listener(frame);
      } catch (error) {
        logFailure("ImageStream监听者处理失败", error);
      }
    }
  };

  /** Also calls off a start under way. Whoever starts the stream again sets new watches. */
  stop() {
    this.starting = undefined;
    for (const name of Object.keys(this.timers) as TimerName[]) this.cancel(name);
    if (!this.isActive) return;
    this.isActive = false;
    try {
      this.camera.controller?.stopImageStream();
      log("ImageStream已停止");
    } catch (error) {
      logFailure("停止ImageStream失败", error);
    }
  }

  private watch() {
    this.lastFrameTime = undefined;
    const isSilent = () => this.isActive && this.lastFrameTime === undefined;
    this.after("firstFrame", 2000, () => {
      if (!isSilent() || !this.hasListeners) return;
      this.cancel("noFrame");
      void this.care.selfHeal("启动2s后仍无帧，可能EventChannel异步失败");
    });
    this.after("noFrame", 6000, () => {
      if (isSilent()) void this.care.selfHeal("长时间无帧，执行重置自愈");
    });
  }

  private after(name: TimerName, milliseconds: number, run: () => void) {
    this.cancel(name);
    this.timers[name] = setTimeout(run, milliseconds);
  }

  private cancel(name: TimerName) {
    clearTimeout(this.timers[name]);
    delete this.timers[name];
  }
}
