/*
 * Works out the brightness of the scene from ISO, exposure time and aperture, and sorts the mean
 * of recent readings into a named level. It has no timer: each call of `getExposureInfo` fetches
 * one exposure, `ev100Of` converts it, and `add` updates the history, mean and level. `add` also
 * tells `lowLightChanges` when the scene turns low or stops being so, and notifies the camera when
 * the level changes.
 */
import { cameraChannels } from "../../../platform/camera.ts";
import type { Channels } from "../../../platform/channels.ts";
import { Listeners } from "../../../platform/listeners.ts";
import { log, logFailure } from "../camera-log.ts";
import type { ControlledCamera } from "./controlled-camera.ts";

const lightLevels = {
  veryBright: { number: 0, label: "非常亮" },
  bright: { number: 1, label: "较亮" },
  normal: { number: 2, label: "正常" },
  dim: { number: 3, label: "较暗" },
  veryDim: { number: 4, label: "非常暗" },
  unknown: { number: -1, label: "未知" },
} as const;
export type LightLevel = keyof typeof lightLevels;

export const printLightLevel = (level: LightLevel) => `LightLevel.${level}`;

/**
 * In a full history one odd reading moves the mean by only an eighth of its difference.
 */
const historyLength = 8;
/** Readings of another room, in milliseconds. */
const historyAge = 10_000;

/** How light it is before the camera, from the exposure that it chose. */
export class LightMeter {
  ev100Average?: number | undefined;
  lightLevel: LightLevel = "unknown";
  /** None until the first reading. */
  isLowLight?: boolean | undefined;
  readonly lowLightChanges = new Listeners<boolean>();
  /**
   * Oldest first, and never longer than `historyLength`.
   */
  private ev100History: { readonly ev100: number; readonly time: number }[] = [];

  constructor(
    private readonly camera: ControlledCamera,
    private readonly channels: Channels,
  ) {}

  /**
   * With `isLowLight` undefined again, the next reading sets the state without telling the
   * listeners.
   */
  reset() {
    this.ev100History = [];
    this.ev100Average = undefined;
    this.lightLevel = "unknown";
    this.isLowLight = undefined;
    this.camera.notify();
  }

  async getExposureInfo(): Promise<Record<string, unknown> | undefined> {
    if (!this.camera.isReady) {
      log("相机不可用，无法获取曝光信息");
      return undefined;
    }
    try {
      const info = await this.channels.invoke(cameraChannels.lowLight, "getExposureInfo");
      if (!info) return undefined;
      const ev100 = ev100Of(info as ExposureInfo);
      // An unusable reading leaves mean and level alone; the answer then carries the earlier ones
      // beside an undefined `ev100`.
      if (ev100 !== undefined) this.add(ev100);
      return {
        ...info,
        ev100,
        ev100Average: this.ev100Average,
        lightLevel: this.lightLevel,
        lightLevelDescription: lightLevels[this.lightLevel].label,
        isLowLight: isLow(this.lightLevel),
        queueSize: this.ev100History.length,
      };
    } catch (error) {
      logFailure("获取曝光信息失败", error);
      return undefined;
    }
  }

  private add(ev100: number) {
    const now = performance.now();
    // Age is checked before length, so after a pause the mean starts afresh even if fewer than
    // eight readings remain.
    const fresh = this.ev100History.filter(({ time }) => now - time < historyAge);
    this.ev100History = [...fresh, { ev100, time: now }].slice(-historyLength);
    this.ev100Average = this.ev100History.reduce((sum, reading) => sum + reading.ev100, 0) / this.ev100History.length;
    const previous = this.lightLevel;
    // Both old values must be read before the new level is stored, or no change would be seen.
    const wasLow = this.isLowLight;
    this.lightLevel = lightLevelFor(this.ev100Average);
    const isLowLight = (this.isLowLight = isLow(this.lightLevel));
    if (wasLow !== undefined && wasLow !== isLowLight) {
      log(
        () =>
          `光线状态变化: ${lightLevels[previous].label} -> ${lightLevels[this.lightLevel].label}, isLowLight: ${isLowLight}`,
      );
      // The fields are already updated here, so a listener that reads the meter sees the new
      // level.
      this.lowLightChanges.tell(isLowLight);
    }
    if (previous !== this.lightLevel) this.camera.notify();
  }
}

type ExposureInfo = { readonly iso?: number; readonly exposureTimeNs?: number; readonly aperture?: number };

/**
 * For example f/2, 10,000,000 ns and ISO 400 give log2(4 × 100 / (0.01 × 400)) = log2(100), about
 * 6.64, which is "normal".
 */
function ev100Of({ iso, exposureTimeNs, aperture }: ExposureInfo) {
  // A zero in any of these would make the logarithm infinite or meaningless and spoil the mean for
  // as long as it stayed in the history.
  if (!iso || iso < 1 || !exposureTimeNs || exposureTimeNs <= 0 || !aperture || aperture <= 0) return undefined;
  return Math.log2((aperture ** 2 * 100) / ((exposureTimeNs / 1e9) * iso));
}

const isLow = (level: LightLevel) => level === "dim" || level === "veryDim";

/**
 * Lower bounds are inclusive: 4 is normal, 3.9 is dim, 0 is still dim and anything negative is
 * very dim.
 */
function lightLevelFor(ev100: number): LightLevel {
  if (ev100 >= 12) return "veryBright";
  if (ev100 >= 9) return "bright";
  if (ev100 >= 4) return "normal";
  return ev100 >= 0 ? "dim" : "veryDim";
}
