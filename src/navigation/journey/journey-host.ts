import type { Journey } from "../guidance/journey/journey.ts";

/** Where a journey runs: over the navigation tab's own page. Whoever has a journey hands it over here. */
export class JourneyHost {
  private show: ((journey: Journey) => void) | undefined;

  /** The navigation tab says how it shows a journey. Returns the way to stop. */
  attach(show: (journey: Journey) => void) {
    this.show = show;
    return () => {
      if (this.show === show) this.show = undefined;
    };
  }

  /** False when nobody is there to show it. */
  showJourney(journey: Journey) {
    this.show?.(journey);
    return this.show !== undefined;
  }
}
