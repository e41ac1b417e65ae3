import type { PageOpener } from "../../../core/page-route.ts";
import { Listeners } from "../../../platform/listeners.ts";
import { TabLink } from "../../../ui/tabs/tab-link.ts";
import type { SubPages, Tab, TabPageComponent } from "../../../ui/tabs/tab-page.ts";

export type SubPage = { readonly Page: TabPageComponent; readonly link: TabLink };

/** What stands in the navigation tab: its page, and at times one page over it. */
export class NavigationTab implements SubPages {
  subPage: SubPage | undefined;
  private isVisible = false;
  private changes = new Listeners<void>();

  constructor(
    readonly page: TabLink,
    private readonly tab: Tab,
    private readonly pages: PageOpener,
  ) {}

  subscribe = (listener: () => void) => this.changes.add(listener);

  get isOpen() {
    return this.subPage !== undefined;
  }

  setVisible(isVisible: boolean) {
    if (isVisible === this.isVisible) return;
    this.isVisible = isVisible;
    this.page.setVisible(isVisible);
    this.subPage?.link.setVisible(isVisible);
  }

  open(Page: TabPageComponent) {
    this.subPage?.link.setVisible(false);
    this.subPage = { Page, link: new TabLink(this.tab) };
    this.changes.tell();
    this.subPage.link.setVisible(this.isVisible);
    this.page.setVisible(this.isVisible);
  }

  close() {
    this.pages.popToFirst();
    this.subPage = undefined;
    this.changes.tell();
    this.page.setVisible(this.isVisible);
  }
}
