/** Tells whether the user may be asked something that has nothing to do with what they are doing. */
export class QuestionMoments {
  private ask: (() => boolean) | undefined;

  get mayAsk() {
    return this.ask?.() ?? false;
  }

  /** Whoever has the whole app in sight knows. Returns the way to stop. */
  attach(ask: () => boolean) {
    this.ask = ask;
    return () => {
      if (this.ask === ask) this.ask = undefined;
    };
  }
}
