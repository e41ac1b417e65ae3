import type { Shown } from "./shown.ts";

/**
 * Whoever is led through the streets, or has the phone in a pocket, must not lose the app without a word: what would take it
 * from them waits.
 */
export class SafeMoments {
  private isLed = false;
  private waiting: (() => Promise<void>) | undefined;

  constructor(private readonly app: Shown) {
    app.onChange(() => this.goOn());
  }

  /** The main screen knows whether somebody walks by what the app tells them. */
  setLed(isLed: boolean) {
    this.isLed = isLed;
    this.goOn();
  }

  /** At once, or at the next such moment, for which nobody has to wait here. Of several, the newest is done. */
  async whenSafe(act: () => Promise<void>) {
    if (this.isSafe) return act();
    this.waiting = act;
  }

  private get isSafe() {
    return !this.isLed && this.app.isShown;
  }

  private goOn() {
    const act = this.waiting;
    if (!act || !this.isSafe) return;
    this.waiting = undefined;
    act().catch(reportError);
  }
}
