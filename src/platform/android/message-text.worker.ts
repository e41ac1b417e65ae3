import { serveFunctions } from "../workers/serve-functions.ts";
import { toBase64 } from "./base64.ts";

const functions = {
  /** A message to the host as its text, with the bytes in its arguments as base64. */
  async textOf({ args, ...message }: { args: Record<string, unknown> }) {
    const texts = await Promise.all(Object.entries(args).map(async ([name, value]) => [name, await textFor(value)]));
    return JSON.stringify({ ...message, args: Object.fromEntries(texts) as object });
  },
};
export type MessageTextFunctions = typeof functions;

async function textFor(value: unknown) {
  if (value instanceof Blob) return toBase64(new Uint8Array(await value.arrayBuffer()));
  return value instanceof Uint8Array ? toBase64(value) : value;
}

serveFunctions(functions);
