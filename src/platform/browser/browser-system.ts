import { Listeners } from "../listeners.ts";
import { SystemQuestions } from "../phone/system-questions.ts";
import type { LifecycleState, System } from "../phone/system.ts";

type VirtualKeyboard = EventTarget & { readonly boundingRect: DOMRect };
/** It lies over the page, as index.html asks: the browser moves nothing and tells how much is covered. */
const keyboard = (navigator as { virtualKeyboard?: VirtualKeyboard }).virtualKeyboard;

/** On the first page, one entry for the question whether to leave, and one for the answer. */
const entriesOfFirstPage = 2;

/** The place of the present entry of the history among those that the app has made. */
const entryNow = () => (history.state as { entry?: number } | null)?.entry ?? 0;

/** Up to this many pixels the app is as wide as the window. */
const widestApp = 600;

/** What follows the window's width stays as large as it was when the browser zooms: that much has to be made up for. */
function lostZoom() {
  if (window !== parent) return 1;
  // A zoomed pixel is never finer than the screen's: other differences between the widths are not the zoom.
  return Math.min(Math.min(outerWidth, widestApp) / Math.min(innerWidth, widestApp), devicePixelRatio);
}

/** The page as an app: its visibility is the app's life, and its history the back key. */
export class BrowserSystem implements System {
  lifecycleState: LifecycleState = "resumed";
  readonly questions = new SystemQuestions();
  private lifecycle = new Listeners<LifecycleState>();
  private windowChanges = new Listeners<void>();
  private scaleChanges = new Listeners<void>();
  /** Where the phone itself tells it. */
  private scale?: number;
  private backListeners: (() => void)[] = [];
  private wantedEntries = entriesOfFirstPage;
  private entry = entryNow();
  private wakeLock?: WakeLockSentinel | undefined;
  private wantsScreenOn = false;

  constructor() {
    document.addEventListener("visibilitychange", () =>
      document.hidden ? this.leaveForeground() : this.enterForeground(),
    );
    // A page that the browser keeps may come back as it was.
    addEventListener("pagehide", ({ persisted }) => persisted || this.changeLifecycle("detached"));
    addEventListener("popstate", this.popped);
    for (const press of ["click", "pointerup", "keydown"]) addEventListener(press, this.makeEntries, true);
    keyboard?.addEventListener("geometrychange", this.keyboardMoved);
  }

  leaveForeground() {
    for (const state of ["inactive", "hidden", "paused"] as const) this.changeLifecycle(state);
  }

  enterForeground() {
    for (const state of ["hidden", "inactive", "resumed"] as const) this.changeLifecycle(state);
    // The browser drops the lock when the page is hidden.
    if (this.wantsScreenOn) this.keepScreenOn(true).catch(() => {});
  }

  private changeLifecycle(state: LifecycleState) {
    if (state === this.lifecycleState) return;
    this.lifecycleState = state;
    this.lifecycle.tell(state);
  }

  readonly onLifecycleChange = this.lifecycle.add;

  protected keyboardMoved = () => {
    this.windowChanges.tell();
    // The page has made room by then.
    if (this.keyboardHeight() > 0)
      requestAnimationFrame(() => document.activeElement?.scrollIntoView({ block: "nearest" }));
  };

  protected keyboardHeight() {
    return keyboard?.boundingRect.height ?? 0;
  }

  get window() {
    return { bottomInset: this.keyboardHeight() * devicePixelRatio, devicePixelRatio };
  }

  readonly onWindowChange = this.windowChanges.add;

  hideKeyboard() {
    if (document.activeElement instanceof HTMLElement && document.activeElement.matches("input, textarea")) {
      document.activeElement.blur();
    }
  }

  async setPortraitOrientation() {
    // Only an installed or full-screen page may hold the screen upright.
    await (screen.orientation as { lock?: (orientation: string) => Promise<void> })
      .lock?.("portrait-primary")
      .catch(() => {});
  }

  onBack(listener: () => void) {
    this.backListeners.push(listener);
    return () => void this.backListeners.splice(this.backListeners.lastIndexOf(listener), 1);
  }

  setWayBack(pages: number) {
    this.wantedEntries = pages + entriesOfFirstPage;
    this.makeEntries();
  }

  /**
   * Each page has an entry of the history, so that "back" comes to the app. A browser passes over entries that weren't made in
   * a press: what is missing, also because a page stayed that "back" would have closed, waits for the next one. Entries of
   * pages that the app has closed by itself are left for the pages to come.
   */
  private makeEntries = () => {
    if (!navigator.userActivation.isActive) return;
    while (entryNow() < this.wantedEntries) history.pushState({ entry: entryNow() + 1 }, "");
    this.entry = entryNow();
  };

  private popped = () => {
    const before = this.entry;
    this.entry = entryNow();
    if (this.entry < before) this.back();
  };

  /** False when nobody listens. */
  back() {
    const listener = this.backListeners.at(-1);
    listener?.();
    return listener !== undefined;
  }

  async exit() {
    close(); // works only where a script opened the page
    location.replace("/left.html");
  }

  languageCode() {
    return navigator.language;
  }

  /**
   * People set larger texts in the browser or in the phone, which shows in the size of an unstyled text (index.html asks for the
   * phone's), or zoom the page: whatever is largest is what they need.
   */
  textScale() {
    if (this.scale !== undefined) return this.scale;
    const probe = document.createElement("span");
    probe.style.cssText = "position: absolute; font-size: medium; visibility: hidden";
    document.body.append(probe);
    const size = parseFloat(getComputedStyle(probe).fontSize);
    probe.remove();
    return Math.max(size / 16, lostZoom());
  }

  setTextScale(scale: number) {
    this.scale = scale;
    this.scaleChanges.tell();
  }

  onTextScaleChange(listener: () => void) {
    const leave = this.scaleChanges.add(listener);
    addEventListener("resize", listener);
    // The phone's own settings lie in another app.
    document.addEventListener("visibilitychange", listener);
    return () => {
      leave();
      removeEventListener("resize", listener);
      document.removeEventListener("visibilitychange", listener);
    };
  }

  async keepScreenOn(on: boolean) {
    this.wantsScreenOn = on;
    await this.wakeLock?.release();
    this.wakeLock = on ? await navigator.wakeLock.request("screen") : undefined;
  }

  /** A browser's bars are its own. */
  async showBars(_on: boolean) {}
}
