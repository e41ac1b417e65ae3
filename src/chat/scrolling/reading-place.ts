/** What of a message can't be told from its edge, in CSS pixels. */
const tolerance = 1;

/**
 * Moves the conversation when its reader wants it to. The rest is the browser's: the scroller counts from its lower end, so that
 * what comes above or below the reader leaves their line where it is. At the very end the browser follows what grows, one
 * pixel off it no more.
 */
export class ReadingPlace {
  constructor(readonly scroller: HTMLElement) {}

  /** The newest message, to its last line. */
  showEnd() {
    this.scroller.scrollTop = 0;
    this.holdLongMessage();
  }

  /** The newest message, from its first line. */
  showNewest() {
    this.scroller.scrollTop = 0;
    this.followGrowth();
  }

  /** Who reads at the end has each new line, until the first one would go out of sight. */
  followGrowth() {
    const hidden = this.hiddenOfNewest;
    if (this.isAtEnd && hidden > 0) this.scroller.scrollTop = -Math.max(hidden, tolerance);
  }

  /** Who has gone to the end of a message that is longer than the screen has its first line behind them: it stays there. */
  holdLongMessage() {
    if (this.isAtEnd && this.hiddenOfNewest > tolerance) this.scroller.scrollTop = -tolerance;
  }

  /** Where the reader is now. Returns the way back there, whatever has changed around it. */
  keep() {
    const row = this.stops.find((stop) => stop.getBoundingClientRect().bottom > this.top);
    const offset = () => (row ? row.getBoundingClientRect().top - this.top : 0);
    const { isAtEnd } = this;
    const newest = this.newest;
    const before = offset();
    return () => {
      if (!row?.isConnected || (isAtEnd && newest === this.newest)) return;
      this.scroller.scrollTop += offset() - before;
    };
  }

  /** The first message that stands there whole, or else the first that is to be seen. */
  get firstWhole() {
    const { top, bottom } = this.scroller.getBoundingClientRect();
    const seen = this.stops.filter((stop) => {
      const place = stop.getBoundingClientRect();
      return place.bottom > top && place.top < bottom;
    });
    return (
      seen.find((stop) => {
        const place = stop.getBoundingClientRect();
        return place.top >= top - tolerance && place.bottom <= bottom + tolerance;
      }) ?? seen[0]
    );
  }

  get newestStop() {
    return this.stops.at(-1);
  }

  get oldest() {
    return this.stops[0];
  }

  private get stops() {
    return [...this.scroller.querySelectorAll<HTMLElement>("[data-message]")];
  }

  /** A message that came to nothing is not drawn. */
  private get newest() {
    return [...(this.scroller.querySelector("ul")?.children ?? [])].findLast((row) => row.getClientRects().length > 0);
  }

  private get top() {
    return this.scroller.getBoundingClientRect().top;
  }

  private get isAtEnd() {
    return this.scroller.scrollTop > -tolerance;
  }

  get isAtStart() {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    return scrollHeight - clientHeight + scrollTop <= tolerance;
  }

  /** How much of the newest message has gone out of sight above. */
  private get hiddenOfNewest() {
    return this.newest ? this.top - this.newest.getBoundingClientRect().top : 0;
  }
}
