import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "./cloud-env.ts";
import { parsed, readJson, success } from "./envelope.ts";

const event = z.object({
  event_id: z.string().min(1),
  event_type: z.string().min(1),
  event_payload: z.string().refine((text) => parsed(text) !== undefined, "必须是 JSON 文本"),
  created_at: z.int(),
});

/** What the app tells the service without waiting for an answer. */
export const appReports = () =>
  new Hono<CloudEnv>()
    .post("/eventbus/events", async (c) => {
      await readJson(c, event);
      return success(c);
    })
    .post("/feedback", async (c) => {
      await readJson(c, z.record(z.string(), z.unknown()));
      return success(c);
    });
