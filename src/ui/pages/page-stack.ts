import type { ComponentType } from "react";
import type { PageOpener, PageRoute } from "../../core/page-route.ts";
import { alwaysShown, ShownPart, type Shown } from "../../core/shown.ts";
import { Listeners } from "../../platform/listeners.ts";

/** One page or dialog on the stack. */
export type StackEntry = {
  readonly id: number;
  readonly name: string;
  readonly kind: "page" | "dialog";
  readonly args: unknown;
  readonly phase: "entering" | "standing" | "leaving";
  /** Whether it is before the user. A dialog goes with the page that it lies over. */
  readonly shown: ShownPart;
  /** For dialogs, which bring their own component; a page is found in the table of pages. */
  readonly Component?: ComponentType<never>;
};

export type DialogProps<Args, Result> = { args: Args; close: (result?: Result) => void };

/** Hears how the stack changes, after it has changed. */
export interface StackObserver {
  didPush(entry: StackEntry): void;
  didPop(entry: StackEntry, next: StackEntry): void;
  didRemove(entry: StackEntry): void;
}

/** The pages of the app, the first one at the bottom. A plain object: services open pages through it, React draws it. */
export class PageStack implements PageOpener {
  entries: readonly StackEntry[];
  private nextId = 1;
  private endings = new Map<number, (result: unknown) => void>();
  private backHandlers = new Map<number, (() => void)[]>();
  private gone = new Map<number, (() => void)[]>();
  private changes = new Listeners<void>();

  constructor(
    firstPage: string,
    private readonly observers: readonly StackObserver[] = [],
    private readonly app: Shown = alwaysShown,
  ) {
    const shown = new ShownPart(app);
    shown.set(true);
    this.entries = [{ id: 0, name: firstPage, kind: "page", args: undefined, phase: "standing", shown }];
  }

  subscribe = (listener: () => void) => this.changes.add(listener);

  /** The page or dialog that the user has before them. */
  get top(): StackEntry {
    return this.entries.findLast((entry) => entry.phase !== "leaving") ?? this.entries[0]!;
  }

  /** The page that stands above all others, under whatever dialogs. */
  get topPage(): StackEntry {
    return this.entries.findLast(({ kind, phase }) => kind === "page" && phase !== "leaving") ?? this.entries[0]!;
  }

  open<Args, Result>(route: PageRoute<Args, Result>, ...args: Args extends undefined ? [] : [Args]) {
    return this.push<Result>({ name: route.name, kind: "page", args: args[0] });
  }

  openDialog<Args, Result>(name: string, Component: ComponentType<DialogProps<Args, Result>>, args: Args) {
    return this.push<Result>({ name, kind: "dialog", args, Component: Component as ComponentType<never> });
  }

  private push<Result>(page: Omit<StackEntry, "id" | "phase" | "shown">) {
    return new Promise<Result | undefined>((resolve) => {
      const shown = page.kind === "page" ? new ShownPart(this.app) : this.topPage.shown;
      const entry: StackEntry = { ...page, id: this.nextId++, phase: "entering", shown };
      this.endings.set(entry.id, resolve as (result: unknown) => void);
      this.change([...this.entries, entry]);
      for (const observer of this.observers) observer.didPush(entry);
    });
  }

  /** Closes a page. One that others still cover is taken out from under them. */
  close(id: number, result?: unknown) {
    const entry = this.entries.find((other) => other.id === id);
    if (!entry || entry.phase === "leaving" || id === this.entries[0]!.id) return;
    const wasTop = this.top === entry;
    this.change(
      wasTop
        ? this.entries.map((other) => (other === entry ? { ...entry, phase: "leaving" } : other))
        : this.entries.filter((other) => other !== entry),
    );
    for (const observer of this.observers) {
      if (wasTop) observer.didPop(entry, this.top);
      else observer.didRemove(entry);
    }
    this.endings.get(id)?.(result);
    this.endings.delete(id);
    if (!wasTop) this.left(id);
  }

  popToFirst() {
    while (this.top.id !== this.entries[0]!.id) this.close(this.top.id);
  }

  /** Ends when the page has left the screen, its exit animation included. */
  whenGone(id: number) {
    if (!this.entries.some((entry) => entry.id === id)) return Promise.resolve();
    return new Promise<void>((resolve) => this.gone.set(id, [...(this.gone.get(id) ?? []), resolve]));
  }

  /** The page's own way with the back key. Without one, back closes the page. */
  onBack(id: number, handler: () => void) {
    const handlers = this.backHandlers.get(id) ?? [];
    this.backHandlers.set(id, handlers);
    handlers.push(handler);
    return () => void handlers.splice(handlers.lastIndexOf(handler), 1);
  }

  back = () => {
    const { id } = this.top;
    const handler = this.backHandlers.get(id)?.at(-1);
    if (handler) handler();
    else this.close(id);
  };

  /** React reports that the entrance animation has ended. */
  entered(id: number) {
    this.change(
      this.entries.map((entry) =>
        entry.id === id && entry.phase === "entering" ? { ...entry, phase: "standing" } : entry,
      ),
    );
  }

  /** React reports that the exit animation has ended. */
  left(id: number) {
    if (this.entries.some((entry) => entry.id === id)) this.change(this.entries.filter((entry) => entry.id !== id));
    this.backHandlers.delete(id);
    for (const resolve of this.gone.get(id) ?? []) resolve();
    this.gone.delete(id);
  }

  private change(entries: readonly StackEntry[]) {
    const { shown: old } = this.topPage;
    this.entries = entries;
    const { shown } = this.topPage;
    if (shown !== old) {
      old.set(false);
      // Whoever heard that may have opened or closed another page.
      if (shown === this.topPage.shown) shown.set(true);
    }
    this.changes.tell();
  }
}
