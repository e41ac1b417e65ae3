const stops = "[data-message]";

/** Where the screen reader goes on once a message has gone: the next one, else the one before, else the title. */
export function placeToGoOn(element: HTMLElement | null): () => HTMLElement | null {
  const list = element?.closest("ul");
  const all = [...(list?.querySelectorAll<HTMLElement>(stops) ?? [])];
  const row = element?.closest("li");
  const first = all.findIndex((stop) => row?.contains(stop));
  const others = [...all.slice(first), ...all.slice(0, Math.max(0, first)).reverse()];
  const title = list?.closest(":has(h1)")?.querySelector<HTMLElement>("h1") ?? null;
  return () => others.find((stop) => stop.isConnected) ?? title;
}
