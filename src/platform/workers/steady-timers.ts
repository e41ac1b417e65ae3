import { FunctionWorker } from "./function-worker.ts";
import type { SteadyTimerFunctions } from "./steady-timers.worker.ts";

/** Calls again and again, until the returned way to stop is taken. */
export type Repeat = (milliseconds: number, call: () => void) => () => void;

/** For what may rest while nobody looks at the page. */
export const repeatOnPage: Repeat = (milliseconds, call) => {
  const timer = setInterval(call, milliseconds);
  return () => clearInterval(timer);
};

/**
 * Timers that keep their time while the page is hidden, when its own come once a minute. They run in a worker, which lives
 * as long as one of them does.
 */
export class SteadyTimers {
  private readonly calls = new Map<number, () => void>();
  private lastId = 0;
  private readonly worker = new FunctionWorker<SteadyTimerFunctions>(
    "The worker of the steady timers",
    () => new Worker(new URL("./steady-timers.worker.ts", import.meta.url), { type: "module" }),
    { limit: 10_000, onNews: (id: number) => this.calls.get(id)?.() },
  );

  readonly repeat: Repeat = (milliseconds, call) => {
    const id = ++this.lastId;
    this.calls.set(id, call);
    let stopOnPage = () => {};
    this.worker.call.start(id, milliseconds).catch(() => {
      // A timer that is late is better than none.
      if (this.calls.has(id)) stopOnPage = repeatOnPage(milliseconds, call);
    });
    return () => {
      if (!this.calls.delete(id)) return;
      stopOnPage();
      if (this.calls.size === 0) this.worker.end();
      else this.worker.call.stop(id).catch(() => {});
    };
  };
  /** Calls once. Returns the way to call it off. */
  readonly later: Repeat = (milliseconds, call) => {
    const stop = this.repeat(milliseconds, () => {
      stop();
      call();
    });
    return stop;
  };
}
