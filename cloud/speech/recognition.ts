import { Hono } from "hono";
import type { Context } from "hono";
import { z } from "zod";
import type { CloudEnv } from "../cloud-env.ts";
import { badRequest, check, readJson, success } from "../envelope.ts";
import { understand } from "./intent.ts";
import { readRecording } from "./recording.ts";
import type { SpeechTexts } from "./speech-texts.ts";

const earlierTurns = z.array(z.object({ role: z.string(), content: z.string() }));

const historyText = z.string().transform((text, context) => {
  try {
    return earlierTurns.parse(JSON.parse(text));
  } catch {
    context.addIssue("必须是 JSON 文本，每项有 role 和 content");
    return z.NEVER;
  }
});

async function readForm(c: Context) {
  if (!c.req.header("Content-Type")?.startsWith("multipart/form-data"))
    throw badRequest("body: 必须是 multipart/form-data");
  const form = await c.req.parseBody().catch(() => {
    throw badRequest("body: 表单无法读取");
  });
  const { file } = check(z.object({ file: z.instanceof(File) }), form);
  readRecording(await file.bytes());
  return form;
}

export const speechRoom = (texts: SpeechTexts) =>
  new Hono<CloudEnv>()
    .post("/v1/asrservice/recognize", async (c) => {
      await readForm(c);
      const text = texts.next(c.get("phone"));
      // Clients read the text at the top or inside "data".
      return c.json({ code: 0, message: "成功", text, data: { text } });
    })
    .post("/v2/asrservice/recognize", async (c) => {
      check(
        z.object({
          scene: z.literal("navigation"),
          enable_intent: z.literal("true"),
          history: historyText.optional(),
        }),
        await readForm(c),
      );
      const text = texts.next(c.get("phone"));
      return success(c, { text, intent: text ? understand(text) : undefined });
    })
    .post("/v1/intent", async (c) => {
      const { user_input } = await readJson(
        c,
        z.object({
          user_input: z.string().trim().min(1),
          scene: z.literal("navigation"),
          history: earlierTurns.min(1).optional(),
        }),
      );
      return success(c, understand(user_input));
    });
