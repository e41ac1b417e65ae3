import { BrowserSystem } from "../browser/browser-system.ts";
import { Listeners } from "../listeners.ts";
import { SimulatedKeyboard } from "./simulated-keyboard.ts";

export class SimulatedSystem extends BrowserSystem {
  readonly keyboard = new SimulatedKeyboard(this.keyboardMoved);
  hasBars = true;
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

  protected override keyboardHeight() {
    return this.keyboard.height || super.keyboardHeight();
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

  override async showBars(on: boolean) {
    this.hasBars = on;
  }

  override async exit() {
    location.replace("/left.html");
  }
}
