import type { HonoRequest, MiddlewareHandler } from "hono";
import { z } from "zod";
import { sizeOfPictureData } from "../answers/jpeg.ts";
import type { CloudEnv } from "../cloud-env.ts";
import { parseBody } from "../envelope.ts";
import { keepNewest } from "../keep-newest.ts";
import { readRecording } from "../speech/recording.ts";
import { callName } from "./faults.ts";

type Fields = Readonly<Record<string, unknown>>;

/** The last call of a path: what it held, and nothing that is secret or personal. */
type Received = {
  readonly times: number;
  readonly method: string;
  readonly token: boolean;
  /** The names of the app's own headers. */
  readonly headers: readonly string[];
  readonly fields: readonly string[];
  /** The values of a few plain fields. */
  readonly values: Fields;
  readonly history: number | undefined;
  readonly picture: { readonly width: number; readonly height: number } | undefined;
  readonly file: { readonly name: string; readonly bytes: number; readonly seconds: number | undefined } | undefined;
};

const longestValue = 100;
const mostFields = 30;
const mostCalls = 500;

const plainFields = ["agreement_id", "client_platform", "enable_intent", "event_type", "scene", "stream"];

/** A question comes first, its picture second. */
const withPicture = z.object({
  user_prompt: z.object({ content: z.tuple([z.unknown(), z.object({ image_url: z.object({ url: z.string() }) })]) }),
});

function orNothing<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

async function readFields(request: HonoRequest): Promise<Fields> {
  if (request.method === "GET") {
    const { phone: _, ...query } = request.query();
    return query;
  }
  const isForm = request.header("Content-Type")?.startsWith("multipart/form-data");
  const body: unknown = await (isForm ? request.parseBody() : parseBody(request)).catch(() => undefined);
  return typeof body === "object" && body !== null && !Array.isArray(body) ? (body as Fields) : {};
}

function historyIn({ history }: Fields): number | undefined {
  const list: unknown = typeof history === "string" ? orNothing(() => JSON.parse(history)) : history;
  return Array.isArray(list) ? list.length : undefined;
}

function pictureIn(fields: Fields): Received["picture"] {
  const url = withPicture.safeParse(fields).data?.user_prompt.content[1].image_url.url;
  return url === undefined ? undefined : sizeOfPictureData(url);
}

async function fileIn({ file }: Fields): Promise<Received["file"]> {
  if (!(file instanceof File)) return undefined;
  const bytes = new Uint8Array(await file.arrayBuffer());
  return {
    name: file.name.slice(0, longestValue),
    bytes: bytes.length,
    seconds: orNothing(() => readRecording(bytes).seconds),
  };
}

/** Whoever is on the network can send anything: only short values stay, and only for so many calls. */
function shortValues(fields: Fields): Fields {
  const isPlain = (value: unknown) => ["boolean", "number", "string"].includes(typeof value);
  const known = plainFields.filter((name) => isPlain(fields[name]) && String(fields[name]).length <= longestValue);
  return Object.fromEntries(known.map((name) => [name, fields[name]]));
}

const fieldNames = (fields: Fields) =>
  Object.keys(fields)
    .slice(0, mostFields)
    .map((name) => name.slice(0, longestValue));

export class ReceivedCalls {
  readonly #last = new Map<string, Received>();

  /** `isKnown` tells the calls that somebody answers. */
  constructor(private readonly isKnown: (request: HonoRequest) => boolean) {}

  last(phone: string, path: string): Received | { times: 0 } {
    return this.#last.get(`${phone} ${callName(path)}`) ?? { times: 0 };
  }

  readonly note: MiddlewareHandler<CloudEnv> = async (c, next) => {
    if (!this.isKnown(c.req)) return next();
    const key = `${c.get("phone")} ${callName(c.req.path)}`;
    const fields = await readFields(c.req);
    const received = {
      times: (this.#last.get(key)?.times ?? 0) + 1,
      method: c.req.method,
      token: c.req.header("Authorization") !== undefined,
      headers: Object.keys(c.req.header()).filter((name) => name.startsWith("x-")),
      fields: fieldNames(fields),
      values: shortValues(fields),
      history: historyIn(fields),
      picture: pictureIn(fields),
      file: await fileIn(fields),
    };
    keepNewest(this.#last, key, received, mostCalls);
    await next();
  };
}
