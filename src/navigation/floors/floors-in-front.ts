import type { PageOpener, PageRoute } from "../../core/page-route.ts";
import { alwaysShown, type Shown } from "../../core/shown.ts";
import { Listeners } from "../../platform/listeners.ts";
import type { PageStack } from "../../ui/pages/page-stack.ts";

/** A page that the floor page has opened. */
type OwnPage<Result> = { readonly closed: Promise<Result | undefined>; close(): void };

/**
 * Whether the user is with the floors: the floor page is before them, or a page that it has opened itself. Sensors, ride and
 * voice go on as long.
 */
export class FloorsInFront implements Shown, Pick<PageOpener, "open"> {
  private readonly places = new Set<Shown>();
  private readonly changes = new Listeners<boolean>();
  private told = false;

  constructor(private readonly pages: Pick<PageStack, "open" | "close" | "top">) {}

  get isShown() {
    return [...this.places].some(({ isShown }) => isShown);
  }

  onChange = this.changes.add;

  /** Returns the way to forget the page. */
  follow(place: Shown = alwaysShown) {
    this.places.add(place);
    const leave = place.onChange(this.tellSoon);
    this.tellSoon();
    return () => {
      leave();
      this.places.delete(place);
      this.tellSoon();
    };
  }

  openOwn<Args, Result>(
    route: PageRoute<Args, Result>,
    ...args: Args extends undefined ? [] : [Args]
  ): OwnPage<Result> {
    const result = this.pages.open(route, ...args);
    const { id, shown } = this.pages.top;
    const leave = this.follow(shown);
    return { closed: result.finally(leave), close: () => this.pages.close(id) };
  }

  /** For those who only want the result. */
  open<Args, Result>(route: PageRoute<Args, Result>, ...args: Args extends undefined ? [] : [Args]) {
    return this.openOwn(route, ...args).closed;
  }

  /** When one page makes way for another, neither is shown for a moment. */
  private tellSoon = () =>
    queueMicrotask(() => {
      const { isShown } = this;
      if (isShown === this.told) return;
      this.told = isShown;
      this.changes.tell(isShown);
    });
}
