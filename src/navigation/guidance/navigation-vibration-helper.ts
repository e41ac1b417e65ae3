import { print } from "../../core/print.ts";
import type { VibrateService } from "../../speech/sounds/vibrate-service.ts";

type Step = "light" | "medium" | "heavy";

/** Named vibration patterns of navigation. */
export class NavigationVibrationHelper {
  private isReleased = false;

  constructor(private readonly vibration: VibrateService) {
    print("NavigationVibrationHelper: 创建实例");
  }

  errorVibrate = () => this.play("错误震动", "heavy", 100, "light");
  recordingReadyVibrate = () => this.play("录音就绪震动", "medium", 80, "medium");
  recordingEndVibrate = () => this.play("录音结束震动", "medium", 80, "medium");

  releaseNavigationVibration() {
    if (this.isReleased) return;
    this.isReleased = true;
    print("NavigationVibrationHelper: 释放实例");
  }

  private async play(name: string, first: Step, pause: number, second: Step) {
    if (this.isReleased) return;
    print(`NavigationVibrationHelper: ${name}`);
    await this.vibration.impactFeedback(first);
    await new Promise((resolve) => setTimeout(resolve, pause));
    await this.vibration.impactFeedback(second);
  }
}
