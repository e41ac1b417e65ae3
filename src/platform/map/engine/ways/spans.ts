/** What lies between two distances along a way. */
export type Span<T> = { from: number; to: number; what: T };

/** Spans with less than `gap` and no corner between them become one. */
export function joined<T>(
  spans: Span<T>[],
  gap: number,
  merge: (a: T, b: T) => T,
  corners: readonly number[] = [],
): Span<T>[] {
  const result: Span<T>[] = [];
  for (const span of spans.toSorted((a, b) => a.from - b.from)) {
    const last = result.at(-1);
    const corner = last && corners.some((at) => at > (last.from + last.to) / 2 && at < (span.from + span.to) / 2);
    if (last && !corner && span.from - last.to < gap) {
      last.what = merge(last.what, span.what);
      last.to = Math.max(last.to, span.to);
    } else result.push({ ...span });
  }
  return result;
}
