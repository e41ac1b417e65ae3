import type { PageOpener } from "../../../core/page-route.ts";
import { ShownChoice, type Shown } from "../../../core/shown.ts";
import { Listeners } from "../../../platform/listeners.ts";
import { TabLink } from "../../../ui/tabs/tab-link.ts";
import type { SubPages, Tab, TabPageComponent } from "../../../ui/tabs/tab-page.ts";

export type SubPage = { readonly Page: TabPageComponent; readonly link: TabLink };

/** What stands in the navigation tab: its page, and at times one page over it. */
export class NavigationTab implements SubPages {
  readonly page: TabLink;
  subPage: SubPage | undefined;
  private readonly places: ShownChoice<"page" | "subPage">;
  private changes = new Listeners<void>();

  constructor(
    shown: Shown,
    private readonly locks: Pick<Tab, "lock" | "unlock" | "ready">,
    private readonly pages: PageOpener,
  ) {
    this.places = new ShownChoice(shown);
    this.places.choose("page");
    this.page = new TabLink(this.places.of("page"), locks, this);
  }

  subscribe = (listener: () => void) => this.changes.add(listener);

  get isOpen() {
    return this.subPage !== undefined;
  }

  open(Page: TabPageComponent) {
    this.places.choose(undefined);
    this.subPage = { Page, link: new TabLink(this.places.of("subPage"), this.locks) };
    this.changes.tell();
    this.places.choose("subPage");
  }

  close() {
    this.pages.popToFirst();
    this.places.choose(undefined);
    this.subPage = undefined;
    this.changes.tell();
    this.places.choose("page");
  }
}
