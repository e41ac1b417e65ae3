import { print } from "../../core/print.ts";
import type { StackEntry, StackObserver } from "./page-stack.ts";

/** Told how its own page comes, is covered, is shown again and goes. */
export interface RouteAware {
  didPush(): void;
  didPop(): void;
  didPushNext(): void;
  didPopNext(): void;
}

const isPage = (entry: StackEntry | undefined) => entry?.kind === "page";

/** Tells pages when another page covers them and when it has gone. Dialogs cover nothing. */
export class RouteEventManager implements StackObserver {
  private subscribers = new Map<number, Set<RouteAware>>();

  subscribe(subscriber: RouteAware, pageId: number) {
    const others = this.subscribers.get(pageId) ?? new Set();
    this.subscribers.set(pageId, others.add(subscriber));
    subscriber.didPush();
  }

  unsubscribe(subscriber: RouteAware) {
    for (const [pageId, others] of this.subscribers) {
      others.delete(subscriber);
      if (others.size === 0) this.subscribers.delete(pageId);
    }
  }

  didPush(entry: StackEntry, previous: StackEntry | undefined) {
    if (isPage(entry) && isPage(previous)) this.tell(previous, "didPushNext");
    print(() => `RouteEventManager: didPush - ${entry.name}`);
  }

  didPop(entry: StackEntry, previous: StackEntry | undefined) {
    if (isPage(entry) && isPage(previous)) {
      this.tell(entry, "didPop");
      this.tell(previous, "didPopNext");
    }
    print(() => `RouteEventManager: didPop - ${entry.name}`);
  }

  didRemove(entry: StackEntry) {
    print(() => `RouteEventManager: didRemove - ${entry.name}`);
  }

  didReplace(entry: StackEntry, old: StackEntry) {
    print(() => `RouteEventManager: didReplace - ${old.name} -> ${entry.name}`);
  }

  private tell(entry: StackEntry | undefined, notification: keyof RouteAware) {
    for (const subscriber of [...(this.subscribers.get(entry?.id ?? -1) ?? [])]) subscriber[notification]();
  }
}
