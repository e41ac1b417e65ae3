import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { NavigationTtsHelper } from "../guidance/navigation-tts-helper.ts";
import {
  describeVoiceIntent,
  intentFailed,
  intentSucceeded,
  journeyTypeOf,
  type IntentExecutionResult,
  type VoiceIntent,
} from "./voice-intent.ts";

/** Where the user is, with the address when it is known. */
export interface LocationSource {
  getOnceLocation(): Promise<{ readonly address?: string } | undefined>;
}

/** Says by itself where the user is; a search or a way goes back to the screen that asked. */
export class IntentExecutor {
  constructor(
    private readonly voice: NavigationTtsHelper,
    private readonly map: LocationSource,
  ) {}

  /** Never fails: whatever is missing is said aloud. */
  async executeIntent(intent: VoiceIntent): Promise<IntentExecutionResult> {
    print(() => `IntentExecutor: 执行意图 - ${describeVoiceIntent(intent)}`);
    const { keyword, destination, origin } = intent.params;
    if (intent.type === "myLocation") return this.answerCurrentLocation();
    if (intent.type === "search") {
      return keyword ? intentSucceeded("executeSearch", { keyword }) : this.ask("请告诉我您要搜索什么");
    }
    if (!destination) return this.ask("请告诉我您要去哪里");
    return intentSucceeded("navigateToPoiDetail", {
      destination,
      ...(origin && { origin }),
      journey_type: journeyTypeOf(intent),
    });
  }

  private async ask(question: string) {
    await this.voice.speakNavigationText(question);
    return { ...intentFailed, said: question };
  }

  private async answerCurrentLocation() {
    const location = await this.map.getOnceLocation().catch((error: unknown) => {
      print(() => `IntentExecutor: 获取位置失败 - ${printed(error)}`);
    });
    if (!location?.address) return this.ask("无法获取当前位置");
    const said = `您当前在${simplifyAddress(location.address)}`;
    await this.voice.speakNavigationText(said);
    return { ...intentSucceeded(), said };
  }
}

/** Without the province and the city, which the user knows. */
export const simplifyAddress = (address: string) =>
  address
    .replace(/^[^省市]+省/, "")
    .replace(/^[^市]+市/, "")
    .trim();
