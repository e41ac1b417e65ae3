import { printedReal } from "../../../core/printed-form.ts";
import { InTurn } from "../../../platform/waiting/in-turn.ts";
import type { CameraController } from "../camera-controller.ts";
import { log, logFailure } from "../camera-log.ts";
import type { ControlledCamera } from "./controlled-camera.ts";

/** How bright the camera makes its pictures. Nothing here fails towards its callers. */
export class ExposureControl {
  /** Users of the traffic-light profile. */
  private exposureClients = 0;
  /** A page that leaves while the profile is still being set must find it whole. */
  private readonly changes = new InTurn();
  /** What was set by hand. */
  private held: { iso?: number; time?: number; offset?: number } = {};
  /** The camera that is being opened: only what is put back may touch it. */
  private opening: CameraController | undefined;

  constructor(private readonly camera: ControlledCamera) {}

  private async attempt<T>(what: string, run: (controller: CameraController) => Promise<T>): Promise<T | undefined> {
    const controller = this.opening ?? (this.camera.isReady ? this.camera.controller : undefined);
    if (!controller) return undefined;
    try {
      return await run(controller);
    } catch (error) {
      logFailure(`${what}失败`, error);
      return undefined;
    }
  }

  /** Answers the EV that the camera could do. */
  setExposureCompensation = (offset: number) =>
    this.attempt("设置曝光补偿", async (controller) => {
      const applied = await controller.setExposureOffset(offset);
      this.held.offset = offset;
      log(() => `设置曝光补偿: ${printedReal(offset)} EV`);
      return applied;
    });

  getMinExposureCompensation = () =>
    this.attempt("获取最小曝光补偿", async (controller) => (await controller.exposureOffsetRange())?.min);
  getMaxExposureCompensation = () =>
    this.attempt("获取最大曝光补偿", async (controller) => (await controller.exposureOffsetRange())?.max);

  resetToAutoExposure = async () => {
    const { iso: _iso, time: _time, ...others } = this.held;
    this.held = others;
    const isReset = await this.attempt("重置自动曝光", async (controller) => {
      await controller.setAutoExposure();
      log("重置为自动曝光");
      return true;
    });
    return isReset ?? false;
  };

  setIso = async (iso: number) =>
    (await this.attempt("设置 ISO ", async (controller) => {
      await controller.setIso(iso);
      this.held.iso = iso;
      log(() => `设置 ISO: ${iso}`);
      return true;
    })) ?? false;

  setExposureTime = async (nanoseconds: number) =>
    (await this.attempt("设置曝光时间", async (controller) => {
      await controller.setExposureTime(nanoseconds);
      this.held.time = nanoseconds;
      log(() => `设置曝光时间: ${nanoseconds}ns`);
      return true;
    })) ?? false;

  getIsoRange = () => this.attempt("获取 ISO 范围", (controller) => controller.getIsoRange());
  getExposureTimeRange = () => this.attempt("获取曝光时间范围", (controller) => controller.getExposureTimeRange());

  /** What was set by hand. The profile for traffic lights stays as long as it has users. */
  letGo() {
    this.held = {};
  }

  async putBack(controller: CameraController) {
    const { iso, time, offset } = this.held;
    this.opening = controller;
    try {
      if (this.exposureClients > 0) await this.darken();
      else {
        if (iso !== undefined) await this.setIso(iso);
        if (time !== undefined) await this.setExposureTime(time);
        if (offset) await this.setExposureCompensation(offset);
      }
    } finally {
      this.opening = undefined;
    }
  }

  /** Keeps a lamp from being washed out. Shared: it stays until the last user has released it. */
  acquireExposureLock = () => this.changes.do(() => this.acquire());
  releaseExposureLock = () => this.changes.do(() => this.release());

  private async acquire() {
    this.exposureClients++;
    if (this.exposureClients > 1) {
      return log(() => `红绿灯曝光配置已启用，复用中（clients=${this.exposureClients}）`);
    }
    // A camera that isn't there, or has just gone, is darkened when it opens.
    if (!this.camera.isReady || (await this.darken()) || !this.camera.isReady) return;
    this.exposureClients = 0;
    log("红绿灯曝光配置应用失败，手动曝光和曝光补偿均不可用");
  }

  private darken = async () => (await this.darkenByHand()) || (await this.darkenByCompensation());

  private async darkenByHand() {
    const isoRange = await this.getIsoRange();
    const timeRange = await this.getExposureTimeRange();
    if (!isoRange && !timeRange) {
      log("当前设备不支持手动曝光参数");
      return false;
    }
    const iso = isoRange && Math.ceil(isoRange.min);
    const hasIso = iso !== undefined && (await this.setIso(iso));
    if (hasIso) log(() => `红绿灯曝光配置设置最低 ISO=${iso}`);
    const time = timeRange && Math.ceil(timeRange.min);
    const hasTime = time !== undefined && (await this.setExposureTime(time));
    if (hasTime) log(() => `红绿灯曝光配置设置最短曝光时间=${time}ns`);
    if (hasIso || hasTime) log("红绿灯曝光配置已启用（手动曝光）");
    return hasIso || hasTime;
  }

  private async darkenByCompensation() {
    const min = await this.getMinExposureCompensation();
    const max = await this.getMaxExposureCompensation();
    if (min === undefined || max === undefined) {
      log("当前设备不支持曝光补偿");
      return false;
    }
    const applied = await this.setExposureCompensation(min);
    log(() =>
      applied === undefined
        ? "红绿灯曝光补偿配置应用失败"
        : `红绿灯曝光配置已启用，曝光补偿=${printedReal(applied)} EV`,
    );
    return applied !== undefined;
  }

  private async release() {
    if (this.exposureClients === 0) return;
    this.exposureClients--;
    if (this.exposureClients > 0) {
      return log(() => `红绿灯曝光配置仍被其他页面使用（clients=${this.exposureClients}）`);
    }
    this.letGo();
    if (!this.camera.isReady) return;
    if (!(await this.resetToAutoExposure())) log("恢复自动曝光失败");
    const applied = await this.setExposureCompensation(0);
    log(() =>
      applied === undefined ? "恢复默认曝光补偿失败" : `红绿灯曝光配置已关闭，恢复曝光补偿=${printedReal(applied)} EV`,
    );
  }
}
