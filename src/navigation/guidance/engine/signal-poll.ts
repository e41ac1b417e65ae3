const silence = 60_000;
const period = 10;

/** Asks the map SDK about the satellites once it has told nothing of them for a minute. */
export class SignalPoll {
  private heardAt: number | undefined;
  private seconds = 0;

  constructor(private readonly ask: () => void) {}

  heard() {
    this.heardAt = performance.now();
  }

  /** Each second. */
  tick() {
    if (++this.seconds % period !== 0 || this.heardAt === undefined) return;
    if (performance.now() - this.heardAt >= silence) this.ask();
  }
}
