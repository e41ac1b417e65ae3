import { bearing, distance, type Point } from "../engine/geometry.ts";

export type Movement = { before: Point; after: Point; zoomed?: number; turned?: number };

/**
 * One finger drags, two zoom and turn, a tap and a long press tell where. All of it belongs to the map: the pages around it see
 * none of these touches. Points are pixels right of and below the map's middle.
 */
export function watchFingers(
  element: HTMLElement,
  { move, press, tap }: { move: (movement: Movement) => void } & Record<"press" | "tap", (at: Point) => void>,
) {
  const fingers = new Map<number, Point>();
  const ending = new AbortController();
  let pressing = 0;
  /** One finger, that has neither moved nor stayed so far. */
  let isTap = false;
  const place = (event: PointerEvent | WheelEvent): Point => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return [event.clientX - left - width / 2, event.clientY - top - height / 2];
  };
  const on = <Name extends keyof HTMLElementEventMap>(name: Name, hear: (event: HTMLElementEventMap[Name]) => void) => {
    const take = (event: HTMLElementEventMap[Name]) => {
      event.stopPropagation();
      hear(event);
    };
    element.addEventListener(name, take, { passive: false, signal: ending.signal });
  };
  on("pointerdown", (event) => {
    // A finger that came from a test, or that is gone by now, can't be captured.
    if (event.isTrusted) element.setPointerCapture(event.pointerId);
    const at = place(event);
    fingers.set(event.pointerId, at);
    clearTimeout(pressing);
    isTap = fingers.size === 1;
    if (!isTap) return;
    pressing = window.setTimeout(() => {
      isTap = false;
      press(at);
    }, 500);
  });
  on("pointermove", (event) => {
    const before = fingers.get(event.pointerId);
    if (!before) return;
    const after = place(event);
    // A finger that lies still trembles.
    if (pressing && distance(before, after) < 4) return;
    clearTimeout(pressing);
    pressing = 0;
    isTap = false;
    const other = [...fingers].find(([id]) => id !== event.pointerId)?.[1];
    fingers.set(event.pointerId, after);
    if (!other) return move({ before, after });
    const turned = bearing(other, before) - bearing(other, after);
    move({ before, after, zoomed: distance(other, after) / Math.max(1, distance(other, before)), turned });
  });
  for (const name of ["pointerup", "pointercancel"] as const) {
    on(name, (event) => {
      clearTimeout(pressing);
      pressing = 0;
      fingers.delete(event.pointerId);
      if (isTap && name === "pointerup") tap(place(event));
      isTap = false;
    });
  }
  on("wheel", (event) => {
    event.preventDefault();
    move({ before: place(event), after: place(event), zoomed: 2 ** (-event.deltaY / 300) });
  });
  on("contextmenu", (event) => event.preventDefault());
  return () => {
    clearTimeout(pressing);
    ending.abort();
  };
}
