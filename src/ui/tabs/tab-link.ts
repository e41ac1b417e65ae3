import type { Shown } from "../../core/shown.ts";
import type { SubPages, Tab, TabPageHandlers } from "./tab-page.ts";

type TabLocks = Pick<Tab, "lock" | "unlock" | "ready">;

/** Ties the main screen to the page of a tab, which may be loaded only when it is first wanted. */
export class TabLink implements Tab {
  private page: TabPageHandlers | undefined;
  private waiting: ((page: TabPageHandlers) => void)[] = [];
  readonly lock: Tab["lock"];
  readonly unlock: Tab["unlock"];
  readonly ready: Tab["ready"];

  constructor(
    readonly shown: Shown,
    { lock, unlock, ready }: TabLocks,
    readonly subPages?: SubPages,
  ) {
    this.lock = lock;
    this.unlock = unlock;
    this.ready = ready;
  }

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
