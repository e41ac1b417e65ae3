import type { Context } from "hono";
import { z } from "zod";
import { badRequest, check, readJson } from "../envelope.ts";

const imagePart = z.object({ type: z.literal("image_url"), image_url: z.object({ url: z.string() }) });
const textPart = z.object({ type: z.literal("text"), text: z.string() });

/** The app cuts questions to 128 characters. */
const longestQuestion = 500;
const mostMessages = 100;

/** Refuses a list that is too long before it looks at each item. */
const shortList = <Item extends z.ZodType>(item: Item) => z.array(z.unknown()).max(mostMessages).pipe(z.array(item));

const earlierMessage = z.object({
  role: z.enum(["user", "assistant"]),
  content: z.union([z.string(), shortList(z.discriminatedUnion("type", [textPart, imagePart]))]),
});

export const earlierMessages = shortList(earlierMessage);

export type EarlierMessages = z.output<typeof earlierMessages>;

export const questionPrompt = z.object({ role: z.literal("user"), content: z.string().min(1).max(longestQuestion) });

/** A blank stands for "no question": a text part is never empty. */
export const picturePrompt = z.object({
  role: z.literal("user"),
  content: z.tuple([textPart.extend({ text: z.string().min(1).max(longestQuestion) }), imagePart]),
});

/** What every request of an agent holds. */
export const agentRequest = z.object({ kestrova_revision: z.literal("1"), session: z.string() });

export async function readAgentRequest<Schema extends z.ZodType>(c: Context, schema: Schema) {
  const body = await readJson(c, z.record(z.string(), z.unknown()));
  if (Object.keys(body)[0] !== "kestrova_revision") throw badRequest("kestrova_revision: 必须是第一个字段");
  return check(schema, body);
}

/** The addresses of the pictures in earlier messages, oldest first. */
export const picturesIn = (history: EarlierMessages) =>
  history.flatMap(({ content }) =>
    typeof content === "string"
      ? []
      : content.flatMap((part) => (part.type === "image_url" ? [part.image_url.url] : [])),
  );
