import { fromBase64 } from "./base64.ts";
import type { Host } from "./host.ts";

type Head = { readonly status: number; readonly headers: Record<string, string> };
type Event = { readonly id: string; readonly piece?: string; readonly end?: true; readonly error?: string };

const withoutBody = [204, 205, 304];

/** `fetch` through the phone's own network: a service made for apps allows no foreign page. Answers stream. */
export function hostFetch(host: Host): typeof fetch {
  const bodies = new Map<string, ReadableStreamDefaultController<Uint8Array>>();
  host.listen("host/network_events", ({ id, piece, end, error }: Event) => {
    const body = bodies.get(id);
    if (!body) return;
    if (piece) body.enqueue(fromBase64(piece));
    if (end) body.close();
    if (error) body.error(new TypeError(error));
    if (end || error) bodies.delete(id);
  });

  return async (input, init) => {
    const request = new Request(input, init);
    const { signal, url, method } = request;
    // The app's own files, and what the page itself holds.
    if (new URL(url).origin === location.origin || !/^https?:/.test(url)) return fetch(request);
    signal.throwIfAborted();
    const id = crypto.randomUUID();
    let body: ReadableStreamDefaultController<Uint8Array> | undefined;
    const forget = () => {
      signal.removeEventListener("abort", callOff);
      return bodies.delete(id);
    };
    const callOff = () => {
      if (!forget()) return;
      body?.error(signal.reason);
      host.call("host/network", "cancel", { id }).catch(() => {});
    };
    const stream = new ReadableStream<Uint8Array>({
      start: (controller) => void bodies.set(id, (body = controller)),
      cancel: callOff,
    });
    signal.addEventListener("abort", callOff);
    // Its bytes never come to the page.
    const content = await request.blob();
    const args = { id, url, method, headers: Object.fromEntries(request.headers) };
    const answer =
      content.size > 0
        ? host.callWithBytes<Head>("host/network", "request", { ...args, body: content }, signal)
        : host.call<Head>("host/network", "request", args);
    const aborted = new Promise<never>((_, reject) =>
      signal.addEventListener("abort", () => reject(signal.reason as Error), { once: true }),
    );
    try {
      const { status, headers } = await Promise.race([answer, aborted]);
      if (withoutBody.includes(status)) forget();
      return new Response(withoutBody.includes(status) ? null : stream, { status, headers });
    } catch (error) {
      forget();
      throw signal.aborted ? error : new TypeError(`Failed to fetch: ${String(error)}`);
    }
  };
}
