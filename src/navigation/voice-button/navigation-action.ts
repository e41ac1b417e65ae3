import type { IntentFunctionCall } from "../intent/navigation-intent.ts";
import type { IntentExecutor } from "../intent/intent-executor.ts";
import type { IntentExecutionResult, VoiceIntent } from "../intent/voice-intent.ts";

/** A place that wasn't named is an empty text: the user is asked for it. */
export type NavigationAction =
  | {
      readonly type: "planRoute";
      readonly destination: string;
      readonly origin: string;
      /** "transit", "driving", or whatever else was asked for: then it is a walk. */
      readonly journeyType: string;
    }
  | { readonly type: "searchPlace"; readonly query: string }
  | { readonly type: "speakCurrentLocation" };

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

/** Speech recognition ends sentences that are only names. */
const placeName = (text = "") => text.replace(/[。，！？.!?\s]+$/, "").trim();

export function parseNavigationAction({ name, arguments: args }: NavigationFunctionCall): NavigationAction {
  if (name === "get_current_location") return { type: "speakCurrentLocation" };
  if (name === "search_nearby") return { type: "searchPlace", query: placeName(args["query"]) };
  return {
    type: "planRoute",
    destination: placeName(args["destination"]),
    origin: placeName(args["origin"]),
    journeyType: args["journey_type"]?.trim() || "walking",
  };
}

function intentOf(action: NavigationAction): VoiceIntent {
  if (action.type === "speakCurrentLocation") return { type: "myLocation", params: {} };
  if (action.type === "searchPlace")
    return { type: "search", params: { ...(action.query && { keyword: action.query }) } };
  const { destination, origin, journeyType } = action;
  return {
    type: "navigate",
    params: { ...(destination && { destination }), ...(origin && { origin }), journey_type: journeyType },
  };
}

/** Hands the actions of navigation on as intents, whether they were spoken or came from outside. */
export class NavigationActionExecutor {
  constructor(private readonly intents: IntentExecutor) {}

  run(action: NavigationAction, isWanted?: () => boolean): Promise<IntentExecutionResult> {
    return this.intents.executeIntent(intentOf(action), isWanted);
  }
}
