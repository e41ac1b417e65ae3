export type WishFollowerOptions<Wish> = {
  /** Brings the device to the wish. When the signal is aborted, the wish has changed: end early, and leave nothing open. */
  readonly reach: (wish: Wish, signal: AbortSignal) => Promise<void>;
  /** How long to wait after so many failures in a row, in milliseconds; nothing gives up until the next wish. */
  readonly pauseAfter: (failures: number, error: unknown) => number | undefined;
};

/**
 * Brings something slow (a camera, a microphone, a stream) to what is wanted now, however often that changes meanwhile. One
 * call to the device runs at a time, so a start and a stop can't overtake each other.
 */
export class WishFollower<Wish> {
  private wanted: Wish;
  /** Where the device stands; nothing when that is unknown, as after a failure. */
  private reached: { readonly wish: Wish } | undefined;
  private failures = 0;
  private failure: unknown;
  private hasGivenUp = false;
  private isFollowing = false;
  private following = Promise.resolve();
  private change = new AbortController();

  constructor(
    initial: Wish,
    private readonly options: WishFollowerOptions<Wish>,
  ) {
    this.wanted = initial;
    this.reached = { wish: initial };
  }

  get wish() {
    return this.wanted;
  }

  /** The device is where it is wanted. */
  get isReached() {
    return this.reached !== undefined && Object.is(this.reached.wish, this.wanted);
  }

  want(wish: Wish) {
    if (Object.is(wish, this.wanted) && !this.hasGivenUp) return;
    this.wanted = wish;
    this.failures = 0;
    this.restart();
  }

  /** The device has gone by itself, or doesn't do what it should: it is brought there anew. */
  lost() {
    this.reached = undefined;
    this.restart();
  }

  /** Ends once the device is where it is wanted, and fails when it was given up. */
  async settled() {
    while (this.isFollowing) await this.following;
    if (this.hasGivenUp) throw this.failure;
  }

  private restart() {
    this.hasGivenUp = false;
    this.change.abort();
    if (this.isFollowing) return;
    this.isFollowing = true;
    this.following = this.follow();
  }

  private async follow() {
    while (!this.isReached && !this.hasGivenUp) {
      this.change = new AbortController();
      const { wanted } = this;
      const { signal } = this.change;
      try {
        // Half-way to another wish the device stands nowhere.
        this.reached = undefined;
        await this.options.reach(wanted, signal);
        if (!signal.aborted) this.reached = { wish: wanted };
        this.failures = 0;
      } catch (error) {
        if (signal.aborted) continue;
        this.failure = error;
        const pause = this.options.pauseAfter(++this.failures, error);
        if (pause === undefined) this.hasGivenUp = true;
        else await pauseUnless(signal, pause);
      }
    }
    // Not a moment later: a wish that came between would be forgotten.
    this.isFollowing = false;
  }
}

function pauseUnless(signal: AbortSignal, milliseconds: number) {
  return new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, milliseconds);
    signal.addEventListener("abort", () => {
      clearTimeout(timer);
      resolve();
    });
  });
}
