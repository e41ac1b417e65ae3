import { Hono } from "hono";
import { z } from "zod";
import { compareVersions } from "../src/account/updates/compare-versions.ts";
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
    const { client_version, last_check_version } = await readJson(c, updateCheck);
    const update = updates.get(c.get("phone"));
    const isWanted =
      update?.hasUpdate &&
      compareVersions(update.version, client_version) > 0 &&
      (update.updateType.toUpperCase() === "FORCE" || update.version !== last_check_version);
    return success(c, isWanted ? update : { hasUpdate: false });
  });
