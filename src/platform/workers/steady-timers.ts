import { FunctionWorker } from "./function-worker.ts";
import type { SteadyTimerFunctions } from "./steady-timers.worker.ts";

/** Calls again and again, until the returned way to stop is taken. */
export type Repeat = (milliseconds: number, call: () => void) => () => void;

/** For what may rest while nobody looks at the page. */
export const repeatOnPage: Repeat = (milliseconds, call) => {
  const timer = setInterval(call, milliseconds);
  return () => clearInterval(timer);
};

/** In milliseconds. It has nothing to get stuck in, and were it ended for being slow, all other timers would end with it. */
const startLimit = 600_000;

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
    { limit: startLimit, onNews: (id: number) => this.calls.get(id)?.() },
  );

  readonly repeat: Repeat = (milliseconds, call) => {
    const id = ++this.lastId;
    this.calls.set(id, call);
    // Until the worker has it: a timer that is late is better than none.
    const stopOnPage = repeatOnPage(milliseconds, call);
    this.worker.call.start(id, milliseconds).then(stopOnPage, () => {});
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
