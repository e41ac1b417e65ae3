import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Channels } from "../../platform/channels.ts";

export type HapticStyle = "light" | "medium" | "heavy";

const channel = "native_haptics";

/** Talks to the hand that holds the phone. No caller fails because of a missing vibration. */
export class VibrateService {
  constructor(private readonly channels: Channels) {}

  async impactFeedback(style: HapticStyle) {
    await this.ask("impactFeedback", { style }, "impactFeedback");
  }

  lightImpactFeedback = () => this.impactFeedback("light");
  mediumImpactFeedback = () => this.impactFeedback("medium");
  heavyImpactFeedback = () => this.impactFeedback("heavy");

  async continuousVibration(milliseconds: number) {
    await this.ask("continuousVibration", { duration: Math.round(milliseconds) }, "continuousVibration");
  }

  async workingFeedback() {
    if (!(await this.ask("workingFeedback", undefined, "workingVibration"))) await this.mediumImpactFeedback();
  }

  private async ask(method: string, args: unknown, name: string) {
    try {
      await this.channels.invoke(channel, method, args);
      return true;
    } catch (error) {
      print(() => `VibrateService: ${name} 失败: ${printed(error)}`);
      return false;
    }
  }
}
