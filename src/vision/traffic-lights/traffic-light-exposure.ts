import { logOf } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

const log = logOf("TrafficLightDetBloc");

/** `auto` lets the light before the camera decide. */
export type TrafficLightExposureMode = "auto" | "day" | "night";
export type EffectiveExposureMode = Exclude<TrafficLightExposureMode, "auto">;

/** The camera as far as its exposure goes. Its profile for lamps is shared and counts its users. */
export interface ExposureCamera {
  acquireExposureLock(): Promise<void>;
  releaseExposureLock(): Promise<void>;
  /** Measures the light anew; nothing when the camera can't tell. */
  getExposureInfo(): Promise<object | undefined>;
  readonly lightLevel: string;
}

/** At night a short exposure keeps lamps from burning out. Holds the camera's profile once at most. */
export class TrafficLightExposure {
  private holdsProfile = false;

  constructor(private readonly camera: ExposureCamera) {}

  async applyExposureMode(mode: EffectiveExposureMode) {
    if (mode === "night") {
      if (!this.holdsProfile) {
        this.holdsProfile = true;
        await this.camera.acquireExposureLock();
      }
      log("切换到夜晚模式（低曝光）");
    } else {
      await this.release();
      log("切换到白天模式（正常曝光）");
    }
  }

  /** For every way out; does nothing when nothing is held. */
  async release() {
    if (!this.holdsProfile) return;
    this.holdsProfile = false;
    await this.camera.releaseExposureLock();
  }

  async resolveExposureMode(mode: TrafficLightExposureMode): Promise<EffectiveExposureMode> {
    if (mode !== "auto") return mode;
    const level = await this.currentLightLevel();
    return level === "dim" || level === "veryDim" ? "night" : "day";
  }

  private async currentLightLevel() {
    try {
      return (await this.camera.getExposureInfo()) ? this.camera.lightLevel : "unknown";
    } catch (error) {
      log(() => `获取光线等级失败: ${printed(error)}`);
      return "unknown";
    }
  }
}
