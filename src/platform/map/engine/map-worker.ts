import { type Callable, FunctionWorker } from "../../workers/function-worker.ts";
import type { MapFunctions } from "./map.worker.ts";

/** The map engine as the page asks it. */
export type MapCalls = Callable<MapFunctions>;

/** The map engine in a worker of its own, which starts and loads the map with the first call. */
export const mapWorker = (mapFile: string) =>
  new FunctionWorker<MapFunctions>(
    "The map",
    () =>
      new Worker(new URL("./map.worker.ts", import.meta.url), {
        type: "module",
        name: new URL(mapFile, document.baseURI).href,
      }),
    { limit: 9_000 },
  );
