import { expect, test, vi } from "vitest";
import { toBase64 } from "./base64.ts";
import { hostFetch } from "./host-fetch.ts";
import { Host } from "./host.ts";

type Call = {
  isLarge: boolean;
  id: number;
  channel: string;
  method: string;
  args: { id: string; body?: string; method: string };
};

function start() {
  const [{ port1, port2 }, large] = [new MessageChannel(), new MessageChannel()];
  const calls: Call[] = [];
  for (const port of [port2, large.port2]) {
    port.onmessage = ({ data }) => {
      calls.push({ ...(JSON.parse(data as string) as Call), isLarge: port !== port2 });
    };
  }
  const send = (message: object) => port2.postMessage(JSON.stringify(message));
  const next = (method: string) =>
    vi.waitUntil(() => calls.find((call) => call.method === method), { timeout: 120_000 });
  const tell = (event: object) => send({ channel: "host/network_events", event });
  return { fetch: hostFetch(new Host(port1, large.port1)), send, next, tell };
}

const service = "https://service.example/api/image";

test("a photo goes to the host whole, and the answer comes piece by piece", async () => {
  const { fetch, send, next, tell } = start();
  const photo = new Uint8Array(100_000).map((_, index) => index % 251);
  const answer = fetch(service, { method: "POST", body: photo });
  const { id, args, isLarge } = await next("request");
  expect(args).toMatchObject({ method: "POST", body: toBase64(photo) });
  expect(isLarge).toBe(true); // past the page
  send({ id, result: { status: 200, headers: { "content-type": "text/plain" } } });
  const reader = (await answer).body!.pipeThrough(new TextDecoderStream()).getReader();
  tell({ id: args.id, piece: toBase64(new TextEncoder().encode("一只")) });
  expect((await reader.read()).value).toBe("一只");
  tell({ id: args.id, piece: toBase64(new TextEncoder().encode("猫")) });
  tell({ id: args.id, end: true });
  expect((await reader.read()).value).toBe("猫");
  expect((await reader.read()).done).toBe(true);
});

test("who calls off is free at once, and the host hears of it", async () => {
  const { fetch, next } = start();
  const caller = new AbortController();
  const answer = fetch(service, { signal: caller.signal });
  const { args } = await next("request");
  caller.abort();
  await expect(answer).rejects.toMatchObject({ name: "AbortError" });
  expect((await next("cancel")).args.id).toBe(args.id);
});

test("a service out of reach fails as in a browser", async () => {
  const { fetch, send, next } = start();
  const answer = fetch(service);
  send({ id: (await next("request")).id, error: { code: "NETWORK", message: "refused" } });
  await expect(answer).rejects.toBeInstanceOf(TypeError);
});
