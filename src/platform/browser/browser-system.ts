import { Listeners } from "../listeners.ts";
import { SystemQuestions } from "../system-questions.ts";
import type { LifecycleState, System } from "../system.ts";

type VirtualKeyboard = EventTarget & { readonly boundingRect: DOMRect };
/** It lies over the page, as index.html asks: the browser moves nothing and tells how much is covered. */
const keyboard = (navigator as { virtualKeyboard?: VirtualKeyboard }).virtualKeyboard;

/** The page as an app: its visibility is the app's life, and its history the back key. */
export class BrowserSystem implements System {
  lifecycleState: LifecycleState = "resumed";
  readonly questions = new SystemQuestions();
  private lifecycle = new Listeners<LifecycleState>();
  private windowChanges = new Listeners<void>();
  private backListeners: (() => void)[] = [];
  private wakeLock?: WakeLockSentinel | undefined;
  private wantsScreenOn = false;

  constructor() {
    document.addEventListener("visibilitychange", () =>
      document.hidden ? this.leaveForeground() : this.enterForeground(),
    );
    // A page that the browser keeps may come back as it was.
    addEventListener("pagehide", ({ persisted }) => persisted || this.changeLifecycle("detached"));
    addEventListener("popstate", this.popped);
    keyboard?.addEventListener("geometrychange", () => {
      this.windowChanges.tell();
      // The page has made room by then.
      requestAnimationFrame(() => document.activeElement?.scrollIntoView({ block: "nearest" }));
    });
  }

  protected leaveForeground() {
    for (const state of ["inactive", "hidden", "paused"] as const) this.changeLifecycle(state);
  }

  protected enterForeground() {
    for (const state of ["hidden", "inactive", "resumed"] as const) this.changeLifecycle(state);
    // The browser drops the lock when the page is hidden.
    if (this.wantsScreenOn) this.keepScreenOn(true).catch(() => {});
  }

  private changeLifecycle(state: LifecycleState) {
    if (state === this.lifecycleState) return;
    this.lifecycleState = state;
    this.lifecycle.tell(state);
  }

  onLifecycleChange(listener: (state: LifecycleState) => void) {
    return this.lifecycle.add(listener);
  }

  get window() {
    return { bottomInset: (keyboard?.boundingRect.height ?? 0) * devicePixelRatio, devicePixelRatio };
  }

  onWindowChange(listener: () => void) {
    return this.windowChanges.add(listener);
  }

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
    this.guardHistory();
    return () => void this.backListeners.splice(this.backListeners.lastIndexOf(listener), 1);
  }

  /** One entry of the history lies before the app's own, so that "back" comes to the app first. */
  private guardHistory() {
    if (history.state !== "app") history.pushState("app", "");
  }

  private popped = () => {
    this.guardHistory();
    this.back();
  };

  protected back() {
    this.backListeners.at(-1)?.();
  }

  async exit() {
    close(); // works only where a script opened the page
    location.replace("/left.html");
  }

  languageCode() {
    return navigator.language;
  }

  /** People set larger texts in the browser; it shows in the size of an unstyled text. */
  textScale() {
    const probe = document.createElement("span");
    probe.style.cssText = "position: absolute; font-size: medium; visibility: hidden";
    document.body.append(probe);
    const size = parseFloat(getComputedStyle(probe).fontSize);
    probe.remove();
    return size / 16;
  }

  onTextScaleChange(listener: () => void) {
    addEventListener("resize", listener);
    return () => removeEventListener("resize", listener);
  }

  async keepScreenOn(on: boolean) {
    this.wantsScreenOn = on;
    await this.wakeLock?.release();
    this.wakeLock = on ? await navigator.wakeLock.request("screen") : undefined;
  }
}
