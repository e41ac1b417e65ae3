import type { Shown } from "../shown.ts";

/** In milliseconds: the end of a walk is told, too. */
const lastWords = 3000;

/**
 * Whoever is led through the streets, or has the phone in a pocket, must not lose the app without a word: what would take it
 * from them waits.
 */
export class LedUser {
  private isLed = false;
  private ending: ReturnType<typeof setTimeout> | undefined;
  private waiting: (() => Promise<void>) | undefined;

  constructor(private readonly app: Shown) {
    app.onChange(() => this.goOn());
  }

  /** The main screen knows whether somebody walks by what the app tells them. */
  setLed(isLed: boolean) {
    if (isLed === this.isLed) return;
    this.isLed = isLed;
    clearTimeout(this.ending);
    this.ending = isLed ? undefined : setTimeout(() => this.end(), lastWords);
  }

  /** At once, or at the next such moment, for which nobody has to wait here. Of several, the newest is done. */
  async whenFree(act: () => Promise<void>) {
    if (this.isFree) return act();
    this.waiting = act;
  }

  private get isFree() {
    return !this.isLed && !this.ending && this.app.isShown;
  }

  private end() {
    this.ending = undefined;
    this.goOn();
  }

  private goOn() {
    const act = this.waiting;
    if (!act || !this.isFree) return;
    this.waiting = undefined;
    act().catch(reportError);
  }
}
