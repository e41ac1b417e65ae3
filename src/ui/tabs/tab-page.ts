import type { ComponentType } from "react";
import type { DomainEvent } from "../../core/events/app-event.ts";
import type { AppRouteTarget } from "../../core/routes/app-route-target.ts";
import type { Shown } from "../../core/shown.ts";

/**
 * The page of a tab. It is made once and stays alive behind the other tabs, where it is out of reach and not drawn.
 * Its `h1` is where the screen reader begins when the tab is opened from outside; the page itself takes no focus when it
 * comes. The back key belongs to the main screen.
 */
export type TabPageProps = { readonly tab: Tab };
export type TabPageComponent = ComponentType<TabPageProps>;

/** What the main screen gives to the page of a tab. */
export interface Tab {
  readonly shown: Shown;
  /** Only the navigation tab has a place over its page. */
  readonly subPages?: SubPages;
  /** The page says what it answers; what came before it stood is told at once. Returns the way to stop. */
  attach(page: TabPageHandlers): () => void;
  /** Nobody leaves the tab until each source that locked it has unlocked it. */
  lock(source: string): void;
  unlock(source: string): void;
  /** The page is ready: a switch to it is over. */
  ready(): void;
}

/** What the page of a tab answers, each part only if it wants to. */
export type TabPageHandlers = {
  /**
   * Somebody from outside wants something on this page: what is left of the route behind the tab's own segment. Answers what
   * the user hears when it can't be had.
   */
  readonly openRoute?: (target: AppRouteTarget) => string | void | Promise<string | void>;
  /** The event "intent" of an action without a route of its own, such as a search for a way. Answers as `openRoute` does. */
  readonly handleIntent?: (intent: DomainEvent) => string | void;
};

/** The navigation tab's second place: one page over the first, such as a journey under way. */
export interface SubPages {
  readonly isOpen: boolean;
  open(Page: TabPageComponent): void;
  /** Back to the first page. */
  close(): void;
}
