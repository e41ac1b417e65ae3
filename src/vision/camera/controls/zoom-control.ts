import { printed, printedReal } from "../../../core/printed-form.ts";
import { clamp } from "../../../platform/numbers/clamp.ts";
import type { CameraController } from "../camera-controller.ts";
import { log, logFailure } from "../camera-log.ts";
import type { ControlledCamera } from "./controlled-camera.ts";
import { printZoomPreset, zoomPresetsFor, zoomPresetTable, type ZoomPreset } from "./zoom-preset.ts";

const highestZoom = 15;
const mainCameraFactor = 1.5;

export class ZoomControl {
  minZoom = 1;
  maxZoom = 1;
  currentPreset: ZoomPreset = "x1";
  currentZoom = 1;
  private presets: readonly ZoomPreset[] = [];
  /** What the user had chosen before a page took a zoom of its own. */
  private lent: number | undefined;

  constructor(private readonly camera: ControlledCamera) {}

  get zoomPresets(): ZoomPreset[] {
    return [...this.presets];
  }
  get effectiveMaxZoom() {
    return clamp(this.maxZoom, this.minZoom, highestZoom);
  }

  /** The user's own choice, also while a page looks through another zoom. */
  get chosenZoom() {
    return this.lent ?? this.currentZoom;
  }

  /** A camera that was just opened stands at its ordinary picture. */
  async putBack(controller: CameraController) {
    const { currentZoom: held, lent } = this;
    try {
      const range = await controller.zoomRange();
      this.minZoom = range.min;
      this.maxZoom = range.max;
      log(() => `变焦范围 - min: ${printedReal(range.min)}, max: ${printedReal(range.max)}`);
      if (range.min < 1) log(() => `Android 检测到超广角支持, minZoom=${printedReal(range.min)}`);
      this.presets = zoomPresetsFor(range);
      this.reset();
      log(() => `初始变焦级别: ${printedReal(this.currentZoom)} (对应 1x 预设)`);
      log(() => `可用变焦预设: ${printed(this.presets.map(printZoomPreset))}`);
    } catch (error) {
      logFailure("初始化变焦预设失败", error);
      this.presets = ["x1"];
    }
    if (held === this.currentZoom) return;
    try {
      await this.apply(controller, held);
      this.lent = lent;
    } catch (error) {
      logFailure("恢复变焦级别失败", error);
    }
  }

  /** The ordinary picture, as a camera begins. */
  reset() {
    this.lent = undefined;
    this.currentPreset = "x1";
    this.currentZoom = this.zoomForPreset("x1");
  }

  zoomForPreset(preset: ZoomPreset) {
    return clamp(zoomPresetTable[preset].factor, this.minZoom, this.maxZoom);
  }

  nearestZoomPreset(zoom: number): ZoomPreset {
    const distance = (preset: ZoomPreset) => Math.abs(this.zoomForPreset(preset) - zoom);
    return this.presets.reduce(
      (best, preset) => (distance(preset) < distance(best) ? preset : best),
      this.presets[0] ?? "x1",
    );
  }

  /** May ask for more than the camera has: it gives its most. */
  async setZoomLevel(zoom: number) {
    this.lent = undefined;
    await this.change(zoom);
  }

  private async change(zoom: number) {
    const { controller, isReady } = this.camera;
    if (!controller || !isReady) return;
    const target = clamp(zoom, this.minZoom, highestZoom);
    log(() => `设置缩放级别: ${printedReal(zoom)} -> ${printedReal(target)}`);
    await this.apply(controller, target);
    this.camera.notify();
  }

  private async apply(controller: CameraController, zoom: number) {
    await controller.setZoomLevel(zoom);
    this.currentZoom = zoom;
    this.currentPreset = this.nearestZoomPreset(zoom);
  }

  /** For a page that looks closer by itself: `returnZoom` undoes it, unless the user has chosen another zoom since. */
  async setMainCameraBaseZoom() {
    if (!this.camera.isReady) return log("相机不可用，无法设置主摄基准缩放");
    const wide = this.zoomForPreset("x1");
    const target = wide * mainCameraFactor;
    log(() => `设置主摄基准缩放 ${mainCameraFactor}x -> zoomLevel: ${printedReal(target)} (wide=${printedReal(wide)})`);
    this.lent ??= this.currentZoom;
    try {
      await this.change(target);
    } catch (error) {
      logFailure("设置主摄基准缩放失败", error);
      throw error;
    }
  }

  async returnZoom() {
    const { lent } = this;
    if (lent === undefined) return;
    if (this.camera.isReady) await this.change(lent);
    // A camera that has gone comes back with it.
    else this.currentZoom = lent;
    if (this.lent === lent) this.lent = undefined;
  }

  getMaxZoomLevel = async () => (this.camera.isReady ? (await this.camera.controller!.zoomRange()).max : 1);
  getMinZoomLevel = async () => (this.camera.isReady ? (await this.camera.controller!.zoomRange()).min : 1);
}
