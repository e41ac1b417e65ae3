import type { Announcer } from "../../core/announcer.ts";
import { translateKey } from "../../core/language/translations.ts";

const pause = 2000;
const lastTimes = new WeakMap<Announcer, number>();

/** Answers a press on what is locked for the moment, but not each of several in a row. */
export function askToWait(announcer: Announcer) {
  const now = performance.now();
  if (now - (lastTimes.get(announcer) ?? -Infinity) < pause) return;
  lastTimes.set(announcer, now);
  announcer.announce(translateKey("A00166"));
}
