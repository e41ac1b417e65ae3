import { pause } from "../../waiting/pause.ts";

/** In milliseconds: also on a busy phone, a browser that may play does so by then. */
const limit = 3000;

/** Whether sound flows. Before the first touch a browser leaves it shut without a word. */
export async function hasBegun(context: AudioContext) {
  // Also while it runs: it may be about to be suspended.
  await Promise.race([context.resume(), pause(limit)]);
  return context.state === "running";
}
