import * as z from "zod/mini";

/** One turn of the recent dialogue. */
export type IntentHistoryMessage = { readonly role: "user" | "assistant"; readonly content: string };

export type IntentFunctionCall = { readonly name: string; readonly arguments: Readonly<Record<string, unknown>> };

export type NavigationIntentResult = {
  readonly type: "functionCall" | "unknown";
  readonly functionCall?: IntentFunctionCall;
  readonly content?: string;
};

export type NavigationSpeechResult = { readonly text: string; readonly intent?: NavigationIntentResult };

const text = z.nullish(z.string());
const map = z.record(z.string(), z.unknown());
/** Whatever is no map counts as absent; what stands in a map must be right. */
const mapOr = <T extends z.ZodMiniType>(schema: T) =>
  z.pipe(
    z.transform((value: unknown) => (map.safeParse(value).success ? value : undefined)),
    z.optional(schema),
  );

const functionCall = z.pipe(
  z.object({ name: text, arguments: mapOr(map) }),
  z.transform(({ name, arguments: args }): IntentFunctionCall => ({ name: name ?? "", arguments: args ?? {} })),
);

const intent = z.pipe(
  z.object({ type: text, function_call: mapOr(functionCall), content: text }),
  z.transform(({ type, function_call, content }): NavigationIntentResult => ({
    type: type === "function_call" ? "functionCall" : "unknown",
    ...(function_call && { functionCall: function_call }),
    ...(typeof content === "string" && { content }),
  })),
);

const speech = z.pipe(
  z.object({ text, intent: mapOr(intent), gender: text }),
  z.transform((reply): NavigationSpeechResult => ({
    text: reply.text ?? "",
    ...(reply.intent && { intent: reply.intent }),
  })),
);

export const readNavigationIntent = (payload: unknown) => intent.parse(payload);
export const readNavigationSpeech = (payload: unknown) => speech.parse(payload);
