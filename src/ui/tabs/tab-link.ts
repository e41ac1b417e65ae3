import type { Shown } from "../../core/shown.ts";
import type { SubPages, Tab, TabPageHandlers } from "./tab-page.ts";

/** Ties the main screen to the page of a tab, which may be loaded only when it is first wanted. */
export class TabLink implements Tab {
  private page: TabPageHandlers | undefined;
  private waiting: ((page: TabPageHandlers) => void)[] = [];

  constructor(
    readonly shown: Shown,
    private readonly locks: Pick<Tab, "lock" | "unlock" | "ready">,
    readonly subPages?: SubPages,
  ) {}

  lock = (source: string) => this.locks.lock(source);
  unlock = (source: string) => this.locks.unlock(source);
  ready = () => this.locks.ready();

  attach(page: TabPageHandlers) {
    this.page = page;
    // Strict mode attaches twice: only who is still there hears what came before.
    queueMicrotask(() => {
      if (this.page === page) for (const tell of this.waiting.splice(0)) tell(page);
    });
    return () => {
      if (this.page === page) this.page = undefined;
    };
  }

  /** Now, or as soon as the page stands. */
  whenStanding(tell: (page: TabPageHandlers) => void) {
    if (this.page && this.waiting.length === 0) tell(this.page);
    else this.waiting.push(tell);
  }
}
