import { useState } from "react";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { NavigationTtsHelper } from "../cues/navigation-tts-helper.ts";
import type { IntentExecutionResult, VoiceIntent } from "../intent/voice-intent.ts";
import { routeConfirmRoute } from "../page-routes/route-confirm-route.ts";
import { SpokenWay, type SpokenWayNeighbours } from "../place/spoken-way.ts";
import { searchRoute } from "../page-routes/search-route.ts";
import type { TravelBloc } from "./travel-bloc.ts";

/** What becomes of a wish for a place, typed or spoken. */
export function useFinding(places: SpokenWayNeighbours, bloc: TravelBloc, voice: NavigationTtsHelper) {
  const ui = useUi();
  const { pages } = ui;
  const shown = useShown();
  const [way] = useState(() => new SpokenWay(places, ui));

  const search = (initialKeyword?: string) => {
    way.cancel();
    const currentLocation = bloc.state.location;
    void pages.open(searchRoute, { currentLocation, initialKeyword, autofocus: !initialKeyword });
  };
  const leadByName = (params: VoiceIntent["params"]) => {
    const currentLocation = bloc.state.location;
    void way.lead(
      params,
      { currentLocation, city: currentLocation?.city },
      {
        shown,
        say: (text) => voice.speakNavigationText(text),
        onFound: async () => {},
        onMissing: search,
      },
    );
  };
  return {
    search,
    lead: (place: PoiResult) => void pages.open(routeConfirmRoute, { place, currentLocation: bloc.state.location }),
    answer: ({ action, params }: IntentExecutionResult) => {
      if (action === "executeSearch") search(params["keyword"]);
      else if (action === "navigateToPoiDetail") leadByName(params);
      else bloc.add({ type: "TravelPlaceTold" });
    },
  };
}
