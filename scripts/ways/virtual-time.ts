// What Node 20 doesn't know yet.
import "../../src/platform/fill-ins.ts";

const wait = setImmediate;

type Timer = { readonly id: number; at: number; readonly call: () => void; readonly period: number | undefined };

/** Takes the place of all clocks and timers, and passes as fast as the machine can. Made before what uses them is loaded. */
export class VirtualTime {
  now = 1_767_225_600_000;
  private readonly begun = this.now;
  private lastId = 0;
  private readonly timers = new Map<number, Timer>();

  constructor() {
    const set =
      (isRepeated: boolean) =>
      (call: () => void, period = 0) => {
        const id = ++this.lastId;
        const timer = {
          id,
          call,
          at: this.now + Math.max(1, period),
          period: isRepeated ? Math.max(1, period) : undefined,
        };
        this.timers.set(id, timer);
        return id;
      };
    const clear = (id: number) => void this.timers.delete(id);
    Date.now = () => this.now;
    performance.now = () => this.now - this.begun;
    Object.assign(globalThis, {
      setTimeout: set(false),
      setInterval: set(true),
      clearTimeout: clear,
      clearInterval: clear,
    });
    Object.assign(globalThis, { reportError: (error: unknown) => console.error(error) });
  }

  /** Ends all that still waits. */
  clear() {
    this.timers.clear();
  }

  async pass(milliseconds: number) {
    const end = this.now + milliseconds;
    for (;;) {
      await new Promise<void>((resolve) => wait(resolve));
      let next: Timer | undefined;
      for (const timer of this.timers.values()) {
        if (timer.at <= end && (!next || timer.at < next.at)) next = timer;
      }
      if (!next) break;
      this.now = Math.max(this.now, next.at);
      if (next.period) next.at += next.period;
      else this.timers.delete(next.id);
      next.call();
    }
    this.now = end;
  }
}
