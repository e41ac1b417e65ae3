import type { MapLine } from "./map-file.ts";
import { rules } from "./route-rules.ts";
import type { Span } from "./spans.ts";
import type { Crossing } from "./street-crossings.ts";

/** The streets' names along the way, without those that last only a few steps. */
export function namesAlong(sections: readonly Span<MapLine>[], crossings: readonly Span<Crossing>[]): Span<string>[] {
  let runs: Span<string>[] = [];
  const add = (run: Span<string>): void => {
    if (runs.at(-1)?.what === run.what) runs.at(-1)!.to = run.to;
    else runs.push({ ...run });
  };
  for (const { from, to, what } of sections) {
    const crossed =
      what.kind === "crossing" || crossings.some((crossing) => crossing.from <= from && crossing.to >= to);
    if (crossed && runs.length > 0) runs.at(-1)!.to = to;
    else add({ from, to, what: what.name });
  }
  while (runs.length > 1) {
    const short = runs.reduce((least, run) => (run.to - run.from < least.to - least.from ? run : least));
    if (short.to - short.from >= rules.shortName) break;
    const i = runs.indexOf(short);
    const [before, after] = [runs[i - 1], runs[i + 1]];
    const wins = !after || (before && before.to - before.from >= after.to - after.from) ? before! : after;
    short.what = wins.what;
    const old = runs;
    runs = [];
    old.forEach(add);
  }
  return runs;
}
