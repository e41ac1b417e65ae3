import { serveFunctions } from "../workers/serve-functions.ts";
import { toBase64 } from "./base64.ts";

let port: MessagePort | undefined;

const functions = {
  /** The host's own port for large messages. */
  take(given: MessagePort) {
    port = given;
  },
  /** A message to the host, with the bytes in its arguments as base64. Without a port it answers the text. */
  async send({ args, ...message }: { args: Record<string, unknown> }) {
    const texts = await Promise.all(Object.entries(args).map(async ([name, value]) => [name, await textFor(value)]));
    const text = JSON.stringify({ ...message, args: Object.fromEntries(texts) as object });
    if (!port) return text;
    port.postMessage(text);
    return undefined;
  },
};
export type MessageTextFunctions = typeof functions;

async function textFor(value: unknown) {
  if (value instanceof Blob) return toBase64(new Uint8Array(await value.arrayBuffer()));
  return value instanceof Uint8Array ? toBase64(value) : value;
}

serveFunctions(functions);
