import { serveFunctions } from "../workers/serve-functions.ts";
import { toBase64 } from "./base64.ts";

const functions = {
  /** A message to the host as its text, with the bytes in its arguments as base64. */
  textOf: ({ args, ...message }: { args: Record<string, unknown> }) =>
    JSON.stringify({ ...message, args }, (_, value: unknown) =>
      value instanceof Uint8Array ? toBase64(value) : value,
    ),
};
export type MessageTextFunctions = typeof functions;

serveFunctions(functions);
