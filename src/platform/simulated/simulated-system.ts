import { BrowserSystem } from "../browser/browser-system.ts";
import { Listeners } from "../listeners.ts";

export class SimulatedSystem extends BrowserSystem {
  private scale?: number;
  private scaleChanges = new Listeners<void>();

  toBackground() {
    this.leaveForeground();
  }

  toForeground() {
    this.enterForeground();
  }

  pressBack() {
    this.back();
  }

  setTextScale(scale: number) {
    this.scale = scale;
    this.scaleChanges.tell();
  }

  override textScale() {
    return this.scale ?? super.textScale();
  }

  override onTextScaleChange(listener: () => void) {
    const ends = [super.onTextScaleChange(listener), this.scaleChanges.add(listener)];
    return () => ends.forEach((end) => end());
  }

  override async exit() {
    location.replace("/left.html");
  }
}
