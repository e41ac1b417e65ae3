import { z } from "zod";
import { parsed } from "../envelope.ts";
import type { Mind } from "../mind/mind.ts";
import { forWishes } from "../mind/prompts.ts";
import { type Intent, call } from "./intent.ts";

type Turn = { readonly role: string; readonly content: string };

/** Whoever has spoken waits for it. */
const haste = { firstWord: 6000, end: 8000 };
const longestQuery = 30;
const lastTurns = 4;

const choice = z.discriminatedUnion("name", [
  z.object({
    name: z.literal("calculate_routes"),
    destination: z.string().trim().min(1),
    journey_type: z.enum(["walking", "transit", "driving"]).optional().catch(undefined),
  }),
  z.object({ name: z.literal("search_nearby"), query: z.string().trim().min(1).max(longestQuery) }),
  z.object({ name: z.literal("get_current_location") }),
]);

const choiceIn = (text: string) => choice.safeParse(parsed(/\{[^{}]*\}/.exec(text)?.[0] ?? "")).data;

/** Has a language model pick what a wish asks of the navigation. Nothing when it picks nothing, or somewhere nobody has named. */
export async function understandWithModel(
  mind: Mind,
  wish: string,
  history: readonly Turn[],
  signal: AbortSignal,
): Promise<Intent | undefined> {
  const turns = history
    .slice(-lastTurns)
    .map(({ role, content }) => ({ role: role === "assistant" ? ("assistant" as const) : ("user" as const), content }));
  let text = "";
  try {
    const pieces = await mind.answer([forWishes, ...turns, { role: "user", content: wish }], signal, haste);
    for await (const piece of pieces ?? []) text += piece;
  } catch (error) {
    // The desk has been told why.
    if (signal.aborted) throw error;
  }
  const picked = choiceIn(text);
  if (!picked) return undefined;
  const { name, ...args } = picked;
  // A small model repeats its examples, and somebody would be led there.
  const said = [...turns.map(({ content }) => content), wish].join("\n");
  if (picked.name === "calculate_routes" && !said.includes(picked.destination)) return undefined;
  return call(name, JSON.parse(JSON.stringify(args)) as Record<string, string>);
}
