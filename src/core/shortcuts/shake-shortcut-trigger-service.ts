import type { MotionSensors } from "../../platform/phone/motion-sensors.ts";
import type { Shown } from "../shown.ts";
import { logOf } from "../print.ts";
import { printed } from "../printed-form.ts";
import { detectShakes } from "./shake-detector.ts";
import type { ShortcutManager } from "./shortcut-manager.ts";

const log = logOf("ShakeShortcutTriggerService");

const pauseBetweenShakes = 2000;

/** Makes a shake of the phone a shortcut while the app is in the foreground. */
export class ShakeShortcutTriggerService {
  private isRegistered = false;
  private stopDetecting: (() => void) | undefined;
  private lastShake = -Infinity;

  constructor(
    private readonly manager: ShortcutManager,
    private readonly app: Shown,
    private readonly sensors: MotionSensors,
  ) {}

  start() {
    if (!this.isRegistered) {
      this.isRegistered = true;
      this.app.onChange((isInForeground) => this.enable(isInForeground));
    }
    this.enable(true);
  }

  private enable(enabled: boolean) {
    if (enabled === Boolean(this.stopDetecting)) return;
    if (enabled) {
      this.stopDetecting = detectShakes(this.sensors, this.shaken);
      log("启动传感器");
    } else {
      this.stopDetecting?.();
      this.stopDetecting = undefined;
      log("停止传感器");
    }
  }

  private shaken = () => {
    const now = performance.now();
    if (!this.stopDetecting || now - this.lastShake < pauseBetweenShakes) return;
    this.lastShake = now;
    this.manager
      .dispatch({ trigger: "shake" })
      .catch((error: unknown) => log(() => `处理 shake 事件失败: ${printed(error)}`));
  };
}
