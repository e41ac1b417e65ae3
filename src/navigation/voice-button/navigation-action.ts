import type { IntentFunctionCall } from "../intent/navigation-intent.ts";
import type { IntentExecutor } from "../intent/intent-executor.ts";
import { intentFailed, type IntentExecutionResult } from "../intent/voice-intent.ts";

export type JourneyType = "walking" | "transit" | "driving";
const journeyTypes: readonly string[] = ["walking", "transit", "driving"] satisfies JourneyType[];

export type NavigationAction =
  | {
      readonly type: "planRoute";
      readonly destination: string;
      readonly origin?: string;
      readonly journeyType: JourneyType;
    }
  | { readonly type: "searchPlace"; readonly query: string; readonly journeyType: "walking" }
  | { readonly type: "speakCurrentLocation"; readonly journeyType: "walking" };

const knownFunctions = ["calculate_routes", "search_nearby", "get_current_location"] as const;

/** A function call that this app knows, its arguments as texts. */
export type NavigationFunctionCall = {
  readonly name: (typeof knownFunctions)[number];
  readonly arguments: Readonly<Record<string, string>>;
};

export function convertFunctionCall(call: IntentFunctionCall | undefined): NavigationFunctionCall | undefined {
  const name = knownFunctions.find((known) => known === call?.name);
  if (!call || !name) return undefined;
  const texts = Object.entries(call.arguments).flatMap(([key, value]) =>
    ["string", "number", "boolean"].includes(typeof value) ? [[key, String(value as string)] as const] : [],
  );
  return { name, arguments: Object.fromEntries(texts) };
}

/** None when something needed is missing or unknown. */
export function parseNavigationAction({ name, arguments: args }: NavigationFunctionCall): NavigationAction | undefined {
  const textOf = (key: string) => args[key]?.trim() ?? "";
  if (name === "get_current_location") return { type: "speakCurrentLocation", journeyType: "walking" };
  if (name === "search_nearby") {
    const query = textOf("query");
    return query === "" ? undefined : { type: "searchPlace", query, journeyType: "walking" };
  }
  const destination = textOf("destination");
  const origin = textOf("origin");
  const journeyType = textOf("journey_type") || "walking";
  if (destination === "" || !journeyTypes.includes(journeyType)) return undefined;
  return { type: "planRoute", destination, ...(origin && { origin }), journeyType: journeyType as JourneyType };
}

/** Speech recognition ends sentences that are only names. */
const withoutSentenceEnd = (text: string) => text.replace(/[。，！？.!?]+$/, "").trim();

/** Hands the actions of spoken navigation on as intents. */
export class NavigationActionExecutor {
  constructor(private readonly intents: IntentExecutor) {}

  async run(action: NavigationAction): Promise<IntentExecutionResult> {
    if (action.type === "speakCurrentLocation") {
      return this.intents.executeIntent({ type: "myLocation", params: {} });
    }
    if (action.type === "searchPlace") {
      const keyword = withoutSentenceEnd(action.query);
      return keyword ? this.intents.executeIntent({ type: "search", params: { keyword } }) : intentFailed;
    }
    const destination = withoutSentenceEnd(action.destination);
    const origin = withoutSentenceEnd(action.origin ?? "");
    if (!destination) return intentFailed;
    return this.intents.executeIntent({
      type: "navigate",
      params: { destination, ...(origin && { origin }), journey_type: action.journeyType },
    });
  }
}
