/** Between the message and its bar, the arrow included. */
const gap = 8;

/** What scrolls around an element. */
export function scrollerOf(element: Element | null): Element {
  for (let around = element?.parentElement; around; around = around.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(around).overflowY)) return around;
  }
  return document.body;
}

/**
 * What the bar stands beside: as much of the message as is to be seen. One that leaves no room above or below it has the bar on
 * itself, at the upper end.
 */
export function barTarget(message: Element, scroller: Element, barHeight: number) {
  const list = scroller.getBoundingClientRect();
  const { top, bottom, left, width } = message.getBoundingClientRect();
  const inList = (y: number) => Math.min(Math.max(y, list.top), list.bottom);
  const room = barHeight + gap;
  const [upper, lower] = [inList(top), inList(bottom)];
  if (upper - list.top >= room || list.bottom - lower >= room) {
    return new DOMRect(left, upper, width, lower - upper);
  }
  return new DOMRect(left, list.top + room, width, 0);
}
