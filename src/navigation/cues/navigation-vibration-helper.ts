import { logOf } from "../../core/print.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { HapticStyle, VibrateService } from "../../speech/sounds/vibrate-service.ts";

const log = logOf("NavigationVibrationHelper");

/** Named vibration patterns of navigation. */
export class NavigationVibrationHelper {
  private isReleased = false;
  /** The user's wish: without it nothing vibrates. */
  enabled = true;

  constructor(private readonly vibration: VibrateService) {
    log("创建实例");
  }

  strongVibrateThreeSeconds = () => this.hum("强震3秒", 3000);
  strongVibrateOneSecond = () => this.hum("强震1秒", 1000);
  shortVibrate = () => this.hum("短震动", 1000);
  offRouteVibrate = () => this.hum("偏离震动", 1000);
  arrivalVibrate = () => this.hum("到达震动", 3000);
  successVibrate = () => this.knock("成功震动", "heavy", 150, "heavy");
  errorVibrate = () => this.knock("错误震动", "heavy", 100, "light");
  recordingReadyVibrate = () => this.knock("录音就绪震动", "medium", 80, "medium");
  recordingEndVibrate = () => this.knock("录音结束震动", "medium", 80, "medium");

  releaseNavigationVibration() {
    if (this.isReleased) return;
    this.isReleased = true;
    log("释放实例");
  }

  private async hum(name: string, milliseconds: number) {
    if (this.begins(name)) await this.vibration.continuousVibration(milliseconds);
  }

  private async knock(name: string, first: HapticStyle, between: number, second: HapticStyle) {
    if (!this.begins(name)) return;
    await this.vibration.impactFeedback(first);
    await pause(between);
    if (!this.isReleased) await this.vibration.impactFeedback(second);
  }

  private begins(name: string) {
    if (this.isReleased || !this.enabled) return false;
    log(name);
    return true;
  }
}
