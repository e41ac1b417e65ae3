import * as z from "zod";

/** One turn of the recent dialogue. */
export type IntentHistoryMessage = { readonly role: "user" | "assistant"; readonly content: string };

export type IntentFunctionCall = { readonly name: string; readonly arguments: Readonly<Record<string, unknown>> };

export type NavigationIntentResult = {
  readonly type: "functionCall" | "unknown";
  readonly functionCall?: IntentFunctionCall;
  readonly content?: string;
};

export type NavigationSpeechResult = { readonly text: string; readonly intent?: NavigationIntentResult };

const text = z.string().nullish();
const map = z.record(z.string(), z.unknown());
/** Whatever is no map counts as absent; what stands in a map must be right. */
const mapOr = <T extends z.ZodType>(schema: T) =>
  z.preprocess((value) => (map.safeParse(value).success ? value : undefined), schema.optional());

const functionCall = z
  .object({ name: text, arguments: mapOr(map) })
  .transform(({ name, arguments: args }): IntentFunctionCall => ({ name: name ?? "", arguments: args ?? {} }));

const intent = z
  .object({ type: text, function_call: mapOr(functionCall), content: text })
  .transform(({ type, function_call, content }): NavigationIntentResult => ({
    type: type === "function_call" ? "functionCall" : "unknown",
    ...(function_call && { functionCall: function_call }),
    ...(typeof content === "string" && { content }),
  }));

const speech = z.object({ text, intent: mapOr(intent), gender: text }).transform((reply): NavigationSpeechResult => ({
  text: reply.text ?? "",
  ...(reply.intent && { intent: reply.intent }),
}));

export const readNavigationIntent = (payload: unknown) => intent.parse(payload);
export const readNavigationSpeech = (payload: unknown) => speech.parse(payload);
