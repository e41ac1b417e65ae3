import "../fill-ins.ts";

/** What a worker offers: a table of functions. Arguments and answers are copied between the threads. */
export type WorkerFunctions = { readonly [name: string]: (...parameters: never[]) => unknown };

export type FunctionCall = { readonly id: number; readonly name: string; readonly parameters: readonly unknown[] };
export type FunctionAnswer =
  | { readonly id: number; readonly value: unknown }
  | { readonly id: number; readonly error: { readonly name: string; readonly message: string } };

/** What nobody has asked for. */
export type WorkerNews = { readonly news: unknown };

export function tellPage(news: unknown) {
  postMessage({ news } satisfies WorkerNews);
}

/** An answer whose buffers, ports or pictures are handed over and not copied. */
export class HandedOver<T> {
  constructor(
    readonly value: T,
    readonly transfer: readonly Transferable[],
  ) {}
}

export function handOver<T>(value: T, ...transfer: readonly Transferable[]) {
  return new HandedOver(value, transfer);
}

/** In a worker: answers the calls of the page. They may overlap; whoever must not be interrupted waits by itself. */
export function serveFunctions(functions: WorkerFunctions) {
  const answer = async ({ id, name, parameters }: FunctionCall): Promise<[FunctionAnswer, readonly Transferable[]]> => {
    try {
      if (!Object.hasOwn(functions, name)) throw new Error(`This worker has no function "${name}"`);
      const value = await functions[name]!(...(parameters as never[]));
      if (value instanceof HandedOver) return [{ id, value: value.value }, value.transfer];
      return [{ id, value }, []];
    } catch (error) {
      const { name: kind, message } = error instanceof Error ? error : new Error(String(error));
      return [{ id, error: { name: kind, message } }, []];
    }
  };
  addEventListener("message", ({ data }: MessageEvent<FunctionCall>) => {
    answer(data).then(([message, transfer]) => postMessage(message, { transfer: [...transfer] }), reportError);
  });
}
