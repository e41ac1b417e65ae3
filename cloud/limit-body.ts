import type { MiddlewareHandler } from "hono";
import type { CloudEnv } from "./cloud-env.ts";
import { Refusal, codes } from "./envelope.ts";

const tooLarge = () => new Refusal(413, codes.badRequest, "body: 太大");

async function readAtMost(body: ReadableStream<Uint8Array>, most: number): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of body) {
    length += chunk.length;
    if (length > most) throw tooLarge();
    chunks.push(chunk);
  }
  return Uint8Array.from(Buffer.concat(chunks));
}

/** Refuses large bodies before anybody reads them, and those that don't tell their length as soon as they have grown too large. */
export const limitBody =
  (mostAt: (path: string) => number): MiddlewareHandler<CloudEnv> =>
  async (c, next) => {
    const most = mostAt(c.req.path);
    if (Number(c.req.header("Content-Length") ?? 0) > most) throw tooLarge();
    const { method, headers, signal, body } = c.req.raw;
    if (c.req.header("Transfer-Encoding") !== undefined && body) {
      c.req.raw = new Request(c.req.url, { method, headers, signal, body: await readAtMost(body, most) });
    }
    await next();
  };
