import { pause } from "../../waiting/pause.ts";

/** In milliseconds: a browser that may play does so by then. */
const limits = { untouched: 3000, touched: 10_000 };

/**
 * Whether sound flows. Before the first touch a browser leaves it shut without a word; afterwards it may only be slow, and a
 * sound that is late is better than none.
 */
export async function hasBegun(context: AudioContext) {
  const limit = navigator.userActivation.hasBeenActive ? limits.touched : limits.untouched;
  // Also while it runs: it may be about to be suspended.
  await Promise.race([context.resume(), pause(limit)]);
  return context.state === "running";
}
