import { useRef } from "react";
import { print } from "../../core/print.ts";
import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { useBloc } from "../../ui/behaviours/use-bloc.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { permissionRequestRoute } from "../../ui/permissions/permission-request-route.ts";
import type { NavigationTtsHelper } from "../guidance/navigation-tts-helper.ts";
import type { NavigationVibrationHelper } from "../guidance/navigation-vibration-helper.ts";
import { journeyTypeOf, type IntentExecutionResult } from "../intent/voice-intent.ts";
import { leadToPlace } from "../place/lead-to-place.ts";
import type { SubPoiPickerHelper } from "../place/sub-poi-picker-helper.tsx";
import { findPlace } from "../places/find-place.ts";
import type { Whereabouts } from "../places/whereabouts.ts";
import type { JourneyType } from "../voice-button/navigation-action.ts";
import { SmartVoiceButton } from "../voice-button/smart-voice-button.tsx";
import type { VoiceInteractionService } from "../voice-button/voice-interaction-service.ts";

export type SpokenSearchNeighbours = {
  readonly createVoiceInteraction: () => VoiceInteractionService;
  readonly createVoice: () => NavigationTtsHelper;
  readonly createVibration: () => NavigationVibrationHelper;
  readonly map: Pick<AmapNativeService, "searchInputTips" | "searchPOI">;
  readonly picker: SubPoiPickerHelper;
  readonly whereabouts: Whereabouts;
};

type SpokenSearchProps = {
  neighbours: SpokenSearchNeighbours;
  currentLocation: LocationData | undefined;
  onHeard: (text: string) => void;
  onSearch: (keyword: string) => void;
  /** The place to which the user wants is known; they may still be asked for an entrance. */
  onFound: (name: string, place: PoiResult) => Promise<unknown>;
};

const fixLimit = 2000;

/** The voice button of the search: it looks for places, or leads to the one that was named. */
export function SpokenSearch({ neighbours, currentLocation, onHeard, onSearch, onFound }: SpokenSearchProps) {
  const { pages } = useUi();
  const shown = useShown();
  const { service, voice, vibration } = useBloc(() => createVoices(neighbours));
  const newest = useRef(0);
  const isAskingForMicrophone = useRef(false);

  const leadTo = async (name: string, { params }: IntentExecutionResult) => {
    const { map, picker, whereabouts } = neighbours;
    const number = ++newest.current;
    const isWanted = () => number === newest.current && shown.isShown;
    onHeard(name);
    const near = await whereabouts.point(currentLocation, fixLimit);
    const place = await findPlace(map, name, { near });
    const originName = params["origin"]?.trim();
    const origin = place && originName ? await findPlace(map, originName, { near }) : undefined;
    if (!isWanted()) return;
    if (!place || (originName && !origin)) {
      print(`SearchScreen: 搜索失败，未找到${place ? `起点 ${originName}` : ` ${name}`}`);
      return voice.speakNavigationText(place ? "没有找到起点" : "没有找到地点");
    }
    await Promise.all([vibration.successVibrate(), onFound(name, place)]);
    const chosen = await picker.pick({ place, currentLocation });
    if (!chosen || !isWanted()) return;
    const journeyType = journeyTypeOf({ type: "navigate", params }) as JourneyType;
    await leadToPlace(pages, { place: chosen, currentLocation, origin, journeyType });
  };

  const obey = (result: IntentExecutionResult) => {
    print(`SearchScreen: 语音意图执行结果 -> ${result.action}`);
    const { keyword, destination } = result.params;
    const isSearch = result.action === "executeSearch";
    const name = (isSearch ? keyword || destination : destination || keyword) ?? "";
    if (name === "") return;
    if (!isSearch) return void leadTo(name, result);
    newest.current++;
    onSearch(name);
  };

  const askForMicrophone = async () => {
    if (isAskingForMicrophone.current) return;
    isAskingForMicrophone.current = true;
    await pages.open(permissionRequestRoute, { permissions: ["microphone"], title: "需要以下权限才能继续使用" });
    isAskingForMicrophone.current = false;
  };

  return (
    <SmartVoiceButton
      service={service}
      onRecognizedText={onHeard}
      onActionResult={obey}
      onMicPermissionMissing={() => void askForMicrophone()}
    />
  );
}

function createVoices({ createVoiceInteraction, createVoice, createVibration }: SpokenSearchNeighbours) {
  const [service, voice, vibration] = [createVoiceInteraction(), createVoice(), createVibration()];
  return {
    ...{ service, voice, vibration },
    open() {},
    close() {
      void service.dispose();
      voice.releaseNavigationTts();
      vibration.releaseNavigationVibration();
    },
  };
}
