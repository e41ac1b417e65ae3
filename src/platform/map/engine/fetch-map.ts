import { TimeLimitError } from "../../waiting/time-limit.ts";
import type { MapFile } from "./map-file.ts";

/** In milliseconds: a network that brings nothing for so long won't. */
const silenceLimit = 20_000;

/** However slowly it comes, as long as it does. */
export async function fetchMap(address: string): Promise<MapFile> {
  const silent = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = () => {
    clearTimeout(timer);
    timer = setTimeout(
      () => silent.abort(new TimeLimitError(`The map's server fell silent: ${address}`)),
      silenceLimit,
    );
  };
  try {
    listen();
    const response = await fetch(address, { signal: silent.signal });
    // Some servers answer a missing file with a page.
    const isMap = response.ok && !response.headers.get("Content-Type")?.startsWith("text/html");
    if (!isMap) throw new Error(`The map can't be loaded: ${address} (${response.status})`);
    const pieces = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform: (piece, onwards) => (listen(), onwards.enqueue(piece)),
    });
    return (await new Response(response.body?.pipeThrough(pieces)).json()) as MapFile;
  } finally {
    clearTimeout(timer);
  }
}
