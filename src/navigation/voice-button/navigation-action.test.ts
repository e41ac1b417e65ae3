import { expect, test } from "vitest";
import { NavigationActionExecutor, parseNavigationAction, printNavigationAction } from "./navigation-action.ts";
import type { IntentExecutor } from "../intent/intent-executor.ts";
import { intentSucceeded, type VoiceIntent } from "../intent/voice-intent.ts";

/** What becomes of a function call: the intent that is handed on, or none. */
async function intentOf(name: string, args: Record<string, unknown>) {
  const action = parseNavigationAction({ name, arguments: args });
  let handedOn: VoiceIntent | undefined;
  const intents = { executeIntent: async (intent: VoiceIntent) => ((handedOn = intent), intentSucceeded()) };
  if (action) await new NavigationActionExecutor(intents as unknown as IntentExecutor).run(action);
  return handedOn;
}

test.each([
  [
    "calculate_routes",
    { destination: " 人民广场。", origin: " ", avoid: ["toll"] },
    { type: "navigate", params: { destination: "人民广场", journey_type: "walking" } },
  ],
  [
    "calculate_routes",
    { destination: 798, origin: "外滩！", journey_type: "transit" },
    { type: "navigate", params: { destination: "798", origin: "外滩", journey_type: "transit" } },
  ],
  [
    "calculate_routes",
    { destination: "人民广场", journey_type: "bus" },
    { type: "navigate", params: { destination: "人民广场", journey_type: "bus" } },
  ],
  ["calculate_routes", { destination: "。" }, { type: "navigate", params: { journey_type: "walking" } }],
  ["search_nearby", { query: "药店？" }, { type: "search", params: { keyword: "药店" } }],
  ["search_nearby", {}, { type: "search", params: {} }],
  ["get_current_location", {}, { type: "myLocation", params: {} }],
  ["open_door", {}, undefined],
])("%s %o", async (name, args, intent) => {
  expect(await intentOf(name, args)).toEqual(intent);
});

test("an action's printed form names what was said, and a walk where nothing else was", () => {
  const action = parseNavigationAction({ name: "search_nearby", arguments: { query: "药店" } })!;
  expect(printNavigationAction(action)).toBe(
    "NavigationAction(type: NavigationActionType.searchPlace, destination: null, origin: null, query: 药店, routeType: walking)",
  );
});
