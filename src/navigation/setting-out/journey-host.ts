import type { Journey } from "../guidance/journey/journey.ts";

/** Where a journey runs: over the navigation tab's own page. Whoever has a journey hands it over here. */
export class JourneyHost {
  private show: ((journey: Journey) => void) | undefined;
  private place: { readonly isOpen: boolean } | undefined;

  /** The navigation tab says how it shows a journey, and where. Returns the way to stop. */
  attach(show: (journey: Journey) => void, place: { readonly isOpen: boolean }) {
    this.show = show;
    this.place = place;
    return () => {
      if (this.show !== show) return;
      this.show = undefined;
      this.place = undefined;
    };
  }

  get isUnderWay() {
    return this.place?.isOpen ?? false;
  }

  /** False when nobody is there to show it. */
  showJourney(journey: Journey) {
    this.show?.(journey);
    return this.show !== undefined;
  }
}
