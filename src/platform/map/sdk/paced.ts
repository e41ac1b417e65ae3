/** Passes values on at once, but not faster than the period; of those that come too fast the last one is told later. */
export function paced<T extends readonly unknown[]>(period: number, tell: (...values: T) => void) {
  let next = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const pass = (values: T) => {
    next = performance.now() + period;
    tell(...values);
  };
  return {
    hear: (...values: T) => {
      clearTimeout(timer);
      // A source that keeps the same period is never held back for being a little early.
      const wait = next - performance.now() - period * 0.15;
      if (wait <= 0) pass(values);
      else timer = setTimeout(() => pass(values), wait);
    },
    end: () => clearTimeout(timer),
  };
}
