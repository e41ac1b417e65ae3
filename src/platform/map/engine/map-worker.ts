import { withTimeLimit } from "../../waiting/time-limit.ts";
import { type Callable, FunctionWorker } from "../../workers/function-worker.ts";
import type { MapFunctions } from "./map.worker.ts";

/** The map engine as the page asks it. */
export type MapCalls = Callable<MapFunctions>;

/** In milliseconds: whoever asks doesn't wait longer. */
const answerLimit = 9000;
/** An engine that thinks for longer is stuck, and is ended. One that is only slow keeps the map, which took it long to load. */
const stuckLimit = 60_000;
/** A large map on a slow phone or network takes its time, and fails by itself when nothing more comes. */
const loadLimit = 600_000;

/**
 * The map engine in a worker of its own, which starts and loads the map with the first call. Whoever asks meanwhile waits for
 * `patience` milliseconds; the loading goes on without them, and the next one finds more of it done.
 */
export function mapWorker(mapFile: string, patience = answerLimit) {
  const open = () =>
    new Worker(new URL("./map.worker.ts", import.meta.url), {
      type: "module",
      name: new URL(mapFile, document.baseURI).href,
    });
  const worker = new FunctionWorker<MapFunctions>("The map", open, { limit: stuckLimit });
  const { load } = worker.with({ limit: loadLimit });
  const call = new Proxy(worker.call, {
    get: (functions, name: keyof MapFunctions) => {
      if (name === "load") return load;
      const ask: ((...parameters: never[]) => unknown) | undefined = functions[name];
      if (!ask) return undefined;
      return async (...parameters: never[]) => {
        await withTimeLimit(load(), patience, "The map");
        return withTimeLimit(Promise.resolve(ask(...parameters)), answerLimit, "The map");
      };
    },
  });
  return { call, end: () => worker.end() };
}
