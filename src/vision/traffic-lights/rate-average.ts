/** How often something happens, smoothed. */
export class RateAverage {
  perSecond = 0;
  private last: number | undefined;

  count() {
    const now = performance.now();
    const passed = this.last === undefined ? 0 : Math.floor(now - this.last);
    this.last = now;
    if (passed <= 0) return;
    const rate = 1000 / passed;
    this.perSecond = this.perSecond === 0 ? rate : 0.75 * this.perSecond + 0.25 * rate;
  }
}
