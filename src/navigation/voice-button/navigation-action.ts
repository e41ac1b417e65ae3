import { printed } from "../../core/printed-form.ts";
import type { IntentExecutor } from "../intent/intent-executor.ts";
import type { IntentFunctionCall } from "../intent/navigation-intent.ts";
import { journeyTypeOf, type IntentExecutionResult, type VoiceIntent } from "../intent/voice-intent.ts";

const intentTypes = { planRoute: "navigate", searchPlace: "search", speakCurrentLocation: "myLocation" } as const;

/** What was asked for, in the words that the page reads. A place that wasn't named is missing: the user is asked for it. */
export type NavigationAction = {
  readonly type: keyof typeof intentTypes;
  readonly params: VoiceIntent["params"];
};

export function printNavigationAction({ type, params }: NavigationAction) {
  const { destination, origin, keyword } = params;
  return (
    `NavigationAction(type: NavigationActionType.${type}, destination: ${printed(destination)}, ` +
    `origin: ${printed(origin)}, query: ${printed(keyword)}, routeType: ${journeyTypeOf(params)})`
  );
}

/** Speech recognition ends sentences that are only names. */
const placeName = (text: string) => text.replace(/[。，！？.!?\s]+$/, "").trim();

/** Nothing for what this app doesn't know. */
export function parseNavigationAction(call: IntentFunctionCall | undefined): NavigationAction | undefined {
  const text = (name: string) => {
    const value = call?.arguments[name];
    return ["string", "number", "boolean"].includes(typeof value) ? String(value as string) : "";
  };
  const [destination, origin, keyword] = [text("destination"), text("origin"), text("query")].map(placeName);
  switch (call?.name) {
    case "calculate_routes": {
      // "transit", "driving", or whatever else was asked for: then it is a walk.
      const journeyType = text("journey_type").trim() || "walking";
      const ends = { ...(destination && { destination }), ...(origin && { origin }) };
      return { type: "planRoute", params: { ...ends, journey_type: journeyType } };
    }
    case "search_nearby":
      return { type: "searchPlace", params: { ...(keyword && { keyword }) } };
    case "get_current_location":
      return { type: "speakCurrentLocation", params: {} };
    default:
      return undefined;
  }
}

/** Hands the actions of navigation on as intents. */
export class NavigationActionExecutor {
  constructor(private readonly intents: IntentExecutor) {}

  run({ type, params }: NavigationAction, isWanted?: () => boolean): Promise<IntentExecutionResult> {
    return this.intents.executeIntent({ type: intentTypes[type], params }, isWanted);
  }
}
