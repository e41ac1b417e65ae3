import { Hono } from "hono";
import { z } from "zod";
import type { CloudEnv } from "./cloud-env.ts";
import { readJson, success } from "./envelope.ts";

export const updateForm = z.strictObject({
  hasUpdate: z.boolean().default(true),
  version: z.string().default(""),
  updateType: z.string().default("OPTIONAL"),
  url: z.string().default(""),
  title: z.string().default(""),
  content: z.string().default(""),
});

const updateCheck = z.object({
  client_name: z.string(),
  client_version: z.string(),
  channel_id: z.string(),
  last_check_version: z.string(),
  last_check_time: z.int(),
  client_platform: z.literal("Android"),
  os_version: z.string(),
});

export type Updates = Map<string, z.output<typeof updateForm>>;

export const updateRoom = (updates: Updates) =>
  new Hono<CloudEnv>().post("/update/check", async (c) => {
    await readJson(c, updateCheck);
    return success(c, updates.get(c.get("phone")) ?? { hasUpdate: false });
  });
