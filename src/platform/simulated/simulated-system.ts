/*
 * A browser system with a simulated keyboard, whose bars are only a remembered flag.
 */
import { BrowserSystem } from "../browser/browser-system.ts";
import { SimulatedKeyboard } from "./simulated-keyboard.ts";

export class SimulatedSystem extends BrowserSystem {
  readonly keyboard = new SimulatedKeyboard(this.keyboardMoved);
  hasBars = true;

  protected override keyboardHeight() {
    // A height of 0 gives way to the browser's own measure.
    return this.keyboard.height || super.keyboardHeight();
  }

  override async showBars(on: boolean) {
    this.hasBars = on;
  }

  override async exit() {
    location.replace("/left.html");
  }
}
