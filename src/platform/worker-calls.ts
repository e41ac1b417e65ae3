type Numbered = { readonly id: number };
type WithoutId<T> = T extends Numbered ? Omit<T, "id"> : never;
type Answered<T> = T extends { readonly error: string } ? never : T;

/**
 * Calls to a worker that starts with the first one and stays. The worker answers each with the `id` it came with, and with
 * an `error` when it failed.
 */
export class WorkerCalls<Request extends Numbered, Answer extends Numbered> {
  private worker: Worker | undefined;
  private lastId = 0;
  private readonly waiting = new Map<number, PromiseWithResolvers<Answered<Answer>>>();

  constructor(
    private readonly name: string,
    private readonly open: () => Worker,
  ) {}

  /** Saves the first call the wait for the worker. */
  warmUp() {
    this.worker ??= this.start();
  }

  async ask(request: WithoutId<Request>, transfer: Transferable[] = []) {
    this.worker ??= this.start();
    const id = ++this.lastId;
    const answer = Promise.withResolvers<Answered<Answer>>();
    this.waiting.set(id, answer);
    this.worker.postMessage({ id, ...request }, transfer);
    return answer.promise;
  }

  private start() {
    const worker = this.open();
    worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      const asked = this.waiting.get(data.id);
      this.waiting.delete(data.id);
      if ("error" in data) asked?.reject(new Error(String(data.error)));
      else asked?.resolve(data as Answered<Answer>);
    };
    worker.onerror = ({ message }) => {
      // One that can't be loaded would leave everybody waiting; the next call tries a new one.
      this.worker = undefined;
      worker.terminate();
      const error = new Error(`${this.name} broke down: ${message}`);
      for (const { reject } of this.waiting.values()) reject(error);
      this.waiting.clear();
    };
    return worker;
  }
}
