import type { MiddlewareHandler } from "hono";
import type { HonoRequest } from "hono";
import { z } from "zod";
import { jpegBytes, jpegSize } from "../answers/picture.ts";
import type { CloudEnv } from "../cloud-env.ts";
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

const plainFields = ["agreement_id", "client_platform", "enable_intent", "event_type", "scene", "stream"];

const withPicture = z.object({
  user_prompt: z.object({ content: z.array(z.object({ image_url: z.object({ url: z.string() }).optional() })) }),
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
  const body: unknown = await (isForm ? request.parseBody() : request.json()).catch(() => undefined);
  return z.record(z.string(), z.unknown()).safeParse(body).data ?? {};
}

function historyIn({ history }: Fields): number | undefined {
  const list: unknown = typeof history === "string" ? orNothing(() => JSON.parse(history)) : history;
  return Array.isArray(list) ? list.length : undefined;
}

function pictureIn(fields: Fields): Received["picture"] {
  const parts = withPicture.safeParse(fields).data?.user_prompt.content ?? [];
  const url = parts.find((part) => part.image_url)?.image_url?.url;
  return url === undefined ? undefined : orNothing(() => jpegSize(jpegBytes(url)));
}

async function fileIn({ file }: Fields): Promise<Received["file"]> {
  if (!(file instanceof File)) return undefined;
  const bytes = await file.bytes();
  return { name: file.name, bytes: bytes.length, seconds: orNothing(() => readRecording(bytes)) };
}

export class ReceivedCalls {
  readonly #last = new Map<string, Received>();

  last(phone: string, path: string): Received | { times: 0 } {
    return this.#last.get(`${phone} ${callName(path)}`) ?? { times: 0 };
  }

  readonly note: MiddlewareHandler<CloudEnv> = async (c, next) => {
    const key = `${c.get("phone")} ${callName(c.req.path)}`;
    const fields = await readFields(c.req);
    this.#last.set(key, {
      times: (this.#last.get(key)?.times ?? 0) + 1,
      method: c.req.method,
      token: c.req.header("Authorization") !== undefined,
      headers: Object.keys(c.req.header()).filter((name) => name.startsWith("x-")),
      fields: Object.keys(fields),
      values: Object.fromEntries(plainFields.flatMap((name) => (name in fields ? [[name, fields[name]]] : []))),
      history: historyIn(fields),
      picture: pictureIn(fields),
      file: await fileIn(fields),
    });
    await next();
  };
}
