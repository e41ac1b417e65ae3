export type UserScroll = {
  readonly onStart: () => void;
  /** How far it went, in CSS pixels. */
  readonly onEnd: (distance: number) => void;
};

/** A scroll that begins so long after the last touch of the list is not the user's, in milliseconds. */
const reach = 200;
const scrollKeys = ["PageUp", "PageDown", "ArrowUp", "ArrowDown", "Home", "End", " "];

/** Tells of the scrolls that the user makes by touch, wheel or keys. All others are the app's or the screen reader's. */
export function followUserScrolls(scroller: HTMLElement, { onStart, onEnd }: UserScroll) {
  const life = new AbortController();
  const listen = (type: string, hear: (event: Event) => void) =>
    scroller.addEventListener(type, hear, { signal: life.signal, passive: true });
  let lastTouch = -Infinity;
  let start: number | undefined;
  let before = scroller.scrollTop;
  const touched = () => void (lastTouch = performance.now());
  for (const type of ["wheel", "touchmove"]) listen(type, touched);
  // The scroll bar tells nothing of its own.
  listen("pointerdown", ({ target }) => target === scroller && touched());
  // Whoever has gone elsewhere doesn't scroll any more: the keyboard that comes then moves the list by itself.
  document.addEventListener("focusin", ({ target }) => !scroller.contains(target as Node) && (lastTouch = -Infinity), {
    signal: life.signal,
  });
  listen("keydown", (event) => scrollKeys.includes((event as KeyboardEvent).key) && touched());
  listen("scroll", () => {
    if (start === undefined && performance.now() - lastTouch < reach) {
      start = before;
      onStart();
    }
    before = scroller.scrollTop;
  });
  listen("scrollend", () => {
    if (start === undefined) return;
    const distance = Math.abs(scroller.scrollTop - start);
    start = undefined;
    onEnd(distance);
  });
  return () => life.abort();
}
