import type { Announcer } from "../../core/announcer.ts";
import { translateKey } from "../../core/language/translations.ts";

/** The source of a lock that waiting doesn't open: its work goes on until the user stops it. */
export const runsUntilStopped = "runsUntilStopped";

const pause = 2000;
const lastTimes = new WeakMap<Announcer, number>();

/** What somebody hears who tries to leave what these sources have locked. */
export const refusalOf = (sources: ReadonlySet<string>) =>
  sources.has(runsUntilStopped) ? "请先停止识别" : translateKey("A00166");

/** Answers a press on what is locked for the moment, but not each of several in a row. */
export function askToWait(announcer: Announcer, sources: ReadonlySet<string> = new Set()) {
  const now = performance.now();
  if (now - (lastTimes.get(announcer) ?? -Infinity) < pause) return;
  lastTimes.set(announcer, now);
  announcer.announce(refusalOf(sources));
}
