import type { LineKind, MapLine } from "../map-file.ts";
import { rules } from "../route-rules.ts";
import type { Span } from "./spans.ts";
import type { Crossing } from "./street-crossings.ts";

/** A bridge's name isn't that of the street before it. */
const onGround: ReadonlySet<LineKind> = new Set(["footway", "street", "lane"]);

/** The streets' names along the way, without those that last only a few steps. */
export function namesAlong(
  sections: readonly Span<MapLine>[],
  crossings: readonly Span<Crossing>[],
  corners: readonly number[],
): Span<string>[] {
  let runs: Span<string>[] = [];
  const add = (run: Span<string>): void => {
    if (runs.at(-1)?.what === run.what) runs.at(-1)!.to = run.to;
    else runs.push({ ...run });
  };
  for (const { from, to, what } of sections) {
    const crossed =
      what.kind === "crossing" || crossings.some((crossing) => crossing.from <= from && crossing.to >= to);
    if (crossed && runs.length > 0) runs.at(-1)!.to = to;
    else add({ from, to, what: onGround.has(what.kind) ? what.name : "" });
  }
  const length = ({ from, to }: Span<string>): number => to - from;
  /** The run before or after another, unless one turns a corner to get there. */
  const beside = (i: number, step: 1 | -1): Span<string> | undefined => {
    const border = step > 0 ? runs[i]!.to : runs[i]!.from;
    return corners.some((at) => Math.abs(at - border) < 15) ? undefined : runs[i + step];
  };
  for (;;) {
    const short = runs
      .map((run, i) => ({ run, neighbours: [beside(i, -1), beside(i, 1)].filter((other) => other !== undefined) }))
      .filter(({ run, neighbours }) => length(run) < rules.shortName && neighbours.length > 0)
      .reduce<{ run: Span<string>; neighbours: Span<string>[] } | undefined>(
        (least, next) => (least && length(least.run) <= length(next.run) ? least : next),
        undefined,
      );
    if (!short) return runs;
    short.run.what = short.neighbours.reduce((a, b) => (length(b) > length(a) ? b : a)).what;
    const old = runs;
    runs = [];
    old.forEach(add);
  }
}
