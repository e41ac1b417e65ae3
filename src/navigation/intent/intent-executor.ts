import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { NavigationTtsHelper } from "../cues/navigation-tts-helper.ts";
import { unknownPlace } from "../places/place-text.ts";
import {
  describeVoiceIntent,
  intentFailed,
  intentSucceeded,
  type IntentExecutionResult,
  type VoiceIntent,
} from "./voice-intent.ts";

/** Where the user is, with the address when it is known. */
export interface LocationSource {
  getOnceLocation(): Promise<{ readonly address?: string } | undefined>;
}

const journeyUnderWay = "正在导航中，请先退出当前导航";

/** Says by itself where the user is; a search or a way goes back to the screen that asked. */
export class IntentExecutor {
  constructor(
    private readonly voice: NavigationTtsHelper,
    private readonly map: LocationSource,
    private readonly journeys: { readonly isUnderWay: boolean },
  ) {}

  /** Never fails: whatever is missing is said aloud, unless the user wants something else by then. */
  async executeIntent(intent: VoiceIntent, isWanted = () => true): Promise<IntentExecutionResult> {
    print(() => `IntentExecutor: 执行意图 - ${describeVoiceIntent(intent)}`);
    const { params } = intent;
    if (intent.type === "myLocation") return this.answerCurrentLocation(isWanted);
    if (intent.type === "search") {
      return params["keyword"] ? intentSucceeded("executeSearch", params) : this.ask("请告诉我您要搜索什么");
    }
    if (this.journeys.isUnderWay) return this.ask(journeyUnderWay);
    return params["destination"] ? intentSucceeded("navigateToPoiDetail", params) : this.ask("请告诉我您要去哪里");
  }

  private async ask(question: string) {
    await this.voice.speakNavigationText(question);
    return { ...intentFailed, said: question };
  }

  private async answerCurrentLocation(isWanted: () => boolean) {
    const location = await this.map.getOnceLocation().catch((error: unknown) => {
      print(() => `IntentExecutor: 获取位置失败 - ${printed(error)}`);
    });
    if (!isWanted()) return intentFailed;
    if (!location?.address) return this.ask(unknownPlace);
    const said = `您当前在${simplifyAddress(location.address)}`;
    await this.voice.speakNavigationText(said);
    return { ...intentSucceeded(), said };
  }
}

/** Ends the name of a district, a street or a house: the "市" of a market or of a square behind it is no city's. */
const smallerPlaces = "区县路街道号";
const provinceAndCity = new RegExp(`^(?:[^省市${smallerPlaces}]+省)?(?:(?:[^市${smallerPlaces}]|(?<=自治)区)+市)?`);

/** Without the province and the city, which the user knows. */
export const simplifyAddress = (address: string) => address.replace(provinceAndCity, "").trim() || address.trim();
