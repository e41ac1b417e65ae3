import { setTimeout as sleep } from "node:timers/promises";
import type { MiddlewareHandler } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";

const ms = z.number().min(0).max(120_000);

const streamFault = z.strictObject({
  /** The stream has begun, its first text keeps the client waiting. */
  silenceBefore: ms.optional(),
  /** Silence after the n-th text, counted from 1. */
  silenceAfter: z.strictObject({ piece: z.int().min(1), ms }).optional(),
  /** The connection stays open after "[DONE]". */
  lateClose: ms.optional(),
  /** Between two texts, in place of the natural pause. */
  pause: ms.optional(),
  /** Only "[DONE]" comes. */
  empty: z.boolean().optional(),
  /** A line of cut-off JSON follows the first text. */
  breakLine: z.boolean().optional(),
  /** The connection breaks after n texts; 0 breaks it before the first. */
  dropAfter: z.int().min(0).optional(),
  /** The texts to send in place of the answer. */
  pieces: z.array(z.string()).optional(),
  /** Every Chinese text arrives in two halves, cut inside a character. */
  splitBytes: z.boolean().optional(),
});

export const faultForm = z.strictObject({
  path: z.string(),
  times: z.int().min(1).default(1),
  delay: ms.optional(),
  status: z.int().min(200).max(599).optional(),
  body: z.json().optional(),
  stream: streamFault.optional(),
});

export type StreamFault = z.output<typeof streamFault>;
type Fault = z.output<typeof faultForm>;

/** "v1/chat" for "/api/v1/chat", "" for the base endpoint, "kestrova/aboutus" for a page of the maker. */
export const callName = (path: string) => path.replace(/^\/*(?:api(?:\/+|$))?/, "").replace(/\/+$/, "");

const emptyStatuses = [204, 205, 304];

export class Faults {
  readonly #waiting = new Map<string, Set<Fault>>();

  add(phone: string, fault: Fault) {
    const waiting = this.#waiting.get(phone) ?? new Set();
    this.#waiting.set(phone, waiting.add({ ...fault, path: callName(fault.path) }));
  }

  clear(phone: string) {
    this.#waiting.delete(phone);
  }

  #next = (phone: string, path: string) => [...(this.#waiting.get(phone) ?? [])].find((one) => one.path === path);

  /** A check that a played answer comes before. */
  readonly unlessPlayed =
    (check: MiddlewareHandler<CloudEnv>): MiddlewareHandler<CloudEnv> =>
    (c, next) =>
      this.#next(c.get("phone"), callName(c.req.path)) ? next() : check(c, next);

  readonly play: MiddlewareHandler<CloudEnv> = async (c, next) => {
    const phone = c.get("phone");
    const fault = this.#next(phone, callName(c.req.path));
    if (!fault) return next();
    fault.times -= 1;
    if (fault.times === 0) this.#waiting.get(phone)!.delete(fault);
    if (fault.delay) await sleep(fault.delay);
    if (fault.status === undefined && fault.body === undefined) {
      c.set("streamFault", fault.stream);
      return next();
    }
    const status = (fault.status ?? 200) as ContentfulStatusCode;
    if (emptyStatuses.includes(status)) return new Response(null, { status });
    if (fault.body === undefined || typeof fault.body === "string") return c.text(fault.body ?? "", status);
    return c.json(fault.body, status);
  };
}
