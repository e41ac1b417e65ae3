import type { DomainEvent } from "../../core/events/app-event.ts";
import { describeVoiceIntent, type IntentExecutionResult, type VoiceIntent } from "../intent/voice-intent.ts";

/** Nobody is to set off before there is somebody who guides: a wish that was understood is named, and that it must wait. */
export function answerVoiceIntent({ action, params }: IntentExecutionResult) {
  const isSearch = action === "executeSearch";
  const description = describeVoiceIntent({ type: isSearch ? "search" : "navigate", params });
  return `听懂了，${description}，但${isSearch ? "地点搜索" : "导航"}还没有做好，现在${isSearch ? "不能搜索" : "不能带路"}`;
}

/** The same for a wish from another page or app. Where the user is can be answered. */
export function answerOutsideIntent({ data }: DomainEvent, tellPlace: () => void) {
  if (data["actionId"] === "get_current_location") return tellPlace();
  const params = (data["params"] ?? {}) as VoiceIntent["params"];
  const { query } = params;
  const intent: VoiceIntent =
    data["actionId"] === "calculate_routes"
      ? { type: "navigate", params }
      : { type: "search", params: query === undefined ? {} : { keyword: query } };
  return `还不能${describeVoiceIntent(intent)}，导航功能还没有完成`;
}
