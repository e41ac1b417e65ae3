/** Passes values on at once, but not faster than the period; of those that come too fast the last one is told later. */
export function paced<T>(period: number, tell: (value: T) => void) {
  let next = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** A hidden page's timer is late: what follows isn't held back for that. */
  const pass = (value: T, due: number) => {
    next = due + period;
    tell(value);
  };
  return {
    hear: (value: T) => {
      clearTimeout(timer);
      const now = performance.now();
      // A source that keeps the same period is never held back for being a little early.
      const due = next - period * 0.15;
      if (due <= now) pass(value, now);
      else timer = setTimeout(() => pass(value, due), due - now);
    },
    end: () => clearTimeout(timer),
  };
}
