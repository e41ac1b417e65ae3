import { TimeLimitError } from "../waiting/time-limit.ts";
import type { FunctionAnswer, FunctionCall, HandedOver, WorkerFunctions, WorkerNews } from "./serve-functions.ts";

type Answer<T> = Awaited<T> extends HandedOver<infer Value> ? Value : Awaited<T>;

/** The worker's functions as the page calls them. */
export type Callable<Functions extends WorkerFunctions> = {
  readonly [Name in keyof Functions]: Functions[Name] extends (...parameters: infer Parameters) => infer Result
    ? (...parameters: Parameters) => Promise<Answer<Result>>
    : never;
};

export type CallOptions = {
  /** After this many milliseconds the worker counts as stuck and is ended. */
  readonly limit?: number;
  /** Frees the caller at once; the answer is dropped when it comes. */
  readonly signal?: AbortSignal;
  /** What the worker gets for keeps. */
  readonly transfer?: readonly Transferable[];
};

type Waiting = { readonly answer: (answer: FunctionAnswer) => void; readonly fail: (error: Error) => void };

export type FunctionWorkerOptions = {
  /** For calls that set none of their own, in milliseconds. */
  readonly limit: number;
  /** Without a call for so long, the worker ends and gives its memory back. */
  readonly idleLimit?: number;
  /** Hears what the worker tells by itself. */
  readonly onNews?: (news: never) => void;
};

/**
 * A worker whose functions are called like the page's own. It starts with the first call and stays. One that breaks down or
 * doesn't answer in time is ended, with all its calls, and the next call starts a new one.
 */
export class FunctionWorker<Functions extends WorkerFunctions> {
  /** Each with the worker's own time limit. */
  readonly call = this.with({});
  private worker: Worker | undefined;
  private lastId = 0;
  private idle: ReturnType<typeof setTimeout> | undefined;
  private readonly waiting = new Map<number, Waiting>();

  constructor(
    private readonly name: string,
    private readonly open: () => Worker,
    private readonly options: FunctionWorkerOptions,
  ) {}

  get isRunning() {
    return this.worker !== undefined;
  }

  /** The functions for calls with a limit, a signal or buffers of their own. */
  with(options: CallOptions): Callable<Functions> {
    return new Proxy({} as Callable<Functions>, {
      get: (_, name) => {
        // A table that is awaited by mistake is no promise.
        if (typeof name === "symbol" || name === "then") return undefined;
        return (...parameters: unknown[]) => this.ask(name, parameters, options);
      },
    });
  }

  /** Saves the first call the wait for the worker. */
  warmUp() {
    this.worker ??= this.start();
  }

  /** Ends the worker at once. Calls that wait for it fail, and the next one starts a new worker. */
  end(reason = `${this.name} was ended`) {
    clearTimeout(this.idle);
    this.worker?.terminate();
    this.worker = undefined;
    const left = [...this.waiting.values()];
    this.waiting.clear();
    for (const { fail } of left) fail(new Error(reason));
  }

  private ask(name: string, parameters: readonly unknown[], { limit, signal, transfer = [] }: CallOptions) {
    return new Promise<unknown>((resolve, reject) => {
      signal?.throwIfAborted();
      clearTimeout(this.idle);
      this.worker ??= this.start();
      const id = ++this.lastId;
      const milliseconds = limit ?? this.options.limit;
      const timer = setTimeout(() => {
        const late = `${this.name} (${name}) gave no answer within ${milliseconds} ms`;
        settle(() => reject(new TimeLimitError(late)));
        this.end(late);
      }, milliseconds);
      const calledOff = () => settle(() => reject(signal!.reason as Error));
      const settle = (tell: () => void) => {
        clearTimeout(timer);
        signal?.removeEventListener("abort", calledOff);
        this.waiting.delete(id);
        if (this.waiting.size === 0) this.rest();
        tell();
      };
      signal?.addEventListener("abort", calledOff);
      this.waiting.set(id, {
        answer: (answer) =>
          settle(() => {
            if ("error" in answer) {
              reject(Object.assign(new Error(answer.error.message), { name: answer.error.name }));
            } else resolve(answer.value);
          }),
        fail: (error) => settle(() => reject(error)),
      });
      try {
        this.worker.postMessage({ id, name, parameters } satisfies FunctionCall, [...transfer]);
      } catch (error) {
        settle(() => reject(error as Error));
      }
    });
  }

  private rest() {
    clearTimeout(this.idle);
    if (this.options.idleLimit === undefined || !this.worker) return;
    this.idle = setTimeout(() => this.end(), this.options.idleLimit);
  }

  private start() {
    const worker = this.open();
    worker.onmessage = ({ data }: MessageEvent<FunctionAnswer | WorkerNews>) => {
      if ("news" in data) this.options.onNews?.(data.news as never);
      else this.waiting.get(data.id)?.answer(data);
    };
    worker.onerror = ({ message }) => {
      if (this.worker === worker) this.end(`${this.name} broke down: ${message}`);
    };
    return worker;
  }
}
