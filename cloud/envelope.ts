import type { Context, HonoRequest } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import { z } from "zod";

/** What the service says in "code" when it refuses something. */
export const codes = {
  badRequest: 1001001,
  notFound: 1001004,
  alreadySigned: 1001006,
  wrongNumberOrCode: 1009002,
  tooFrequent: 1009005,
  loginInvalid: 1009007,
  tooManyFailures: 1009008,
  serviceFault: 1001500,
  rateLimited: 2004010,
  balanceUsedUp: 2016014,
};

export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    readonly code: number,
    message: string,
    /** What the app can act on. */
    readonly data: object | null = null,
  ) {
    super(message);
  }
}

/** Whatever else went wrong here. */
export const broken = new Refusal(500, codes.serviceFault, "服务出错了，请稍后再试");

export const badRequest = (message: string) => new Refusal(400, codes.badRequest, message);

export const success = (c: Context, data: unknown = null) => c.json({ code: 0, message: "成功", data });

export const refuse = (c: Context, { status, code, message, data }: Refusal) => c.json({ code, message, data }, status);

const { localeError } = z.locales.zhCN();

/** Gives the value in the schema's form, or refuses it with a message that names each faulty field. */
export function check<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = schema.safeParse(value, { error: localeError });
  if (result.success) return result.data;
  throw badRequest(
    result.error.issues.map(({ path, message }) => `${path.join(".") || "body"}: ${message}`).join("；"),
  );
}

/** What a text in JSON holds; nothing when it is none, for the parser's own message would quote it. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A million fields would hold up everybody for seconds. A long conversation has some thousand commas. */
const mostCommas = 150_000;

export async function parseBody(request: HonoRequest): Promise<unknown> {
  const text = await request.text();
  let commas = 0;
  for (let at = text.indexOf(","); at >= 0; at = text.indexOf(",", at + 1)) {
    if (++commas > mostCommas) throw badRequest("body: 太多字段");
  }
  const body = parsed(text);
  if (body === undefined) throw badRequest("body: 不是 JSON");
  return body;
}

export async function readJson<Schema extends z.ZodType>(c: Context, schema: Schema): Promise<z.output<Schema>> {
  return check(schema, await parseBody(c.req));
}
