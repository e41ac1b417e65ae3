import { print } from "../../core/print.ts";
import type { Shown } from "../../core/shown.ts";
import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { comfortWhileWaiting } from "../../speech/output/comfort-words.ts";
import { effectivePoint, type LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { PageStack } from "../../ui/pages/page-stack.ts";
import { journeyTypeOf, type VoiceIntent } from "../intent/voice-intent.ts";
import { findPlace } from "../places/find-place.ts";
import type { NavigationApiService } from "../places/navigation-api-service.ts";
import type { Whereabouts } from "../places/whereabouts.ts";
import { routeConfirmRoute } from "../page-routes/route-confirm-route.ts";
import { SubPoiPickerHelper } from "./sub-poi-picker-helper.tsx";

export type SpokenWayNeighbours = {
  readonly map: Pick<AmapNativeService, "searchInputTips" | "searchPOI">;
  readonly api: Pick<NavigationApiService, "loadSubPlaces">;
  readonly whereabouts: Whereabouts;
};

type Surroundings = { readonly city?: string | undefined; readonly currentLocation?: LocationData | undefined };

type SpokenWayPage = {
  readonly shown: Shown;
  readonly say: (text: string) => unknown;
  /** The place is known; the user may still be asked for an entrance. */
  readonly onFound: (name: string, place: PoiResult) => Promise<unknown>;
  readonly onMissing: (name: string) => unknown;
};

const fixLimit = 2000;

/** Leads to the place that somebody has named. A newer wish takes the place of an older one. */
export class SpokenWay {
  private newest = 0;
  private readonly picker: SubPoiPickerHelper;

  constructor(
    private readonly neighbours: SpokenWayNeighbours,
    private readonly ui: { readonly pages: PageStack; readonly app: Shown },
  ) {
    this.picker = new SubPoiPickerHelper(ui.pages, neighbours.api, neighbours.whereabouts);
  }

  cancel() {
    this.newest++;
  }

  async lead(params: VoiceIntent["params"], given: Surroundings, page: SpokenWayPage) {
    const { shown, say, onFound, onMissing } = page;
    const number = ++this.newest;
    const isWanted = () => number === this.newest && shown.isShown;
    const again = () => isWanted() && this.lead(params, given, page);
    const name = params["destination"] || params["keyword"] || "";
    const originName = params["origin"]?.trim();
    const finding = this.findEnds(name, originName, given);
    const { currentLocation, place, origin } = await finding.finally(comfortWhileWaiting(say, isWanted));
    print(() => `SpokenWay: ${name} 命中=${place?.name ?? "无"}`);
    if (!isWanted()) return this.whenBack(again);
    if (!place) return onMissing(name);
    if (originName && !origin) return say("没有找到起点");
    await onFound(name, place);
    const chosen = await this.picker.pick({ place, currentLocation });
    if (!isWanted()) return this.whenBack(again);
    if (!chosen) return;
    const journeyType = journeyTypeOf(params) === "transit" ? "transit" : "walking";
    const wish = { place: chosen, currentLocation, origin, journeyType, announceOnLoad: true } as const;
    await this.ui.pages.open(routeConfirmRoute, wish);
  }

  /** Whoever has left the app meanwhile is led from where they are when they come back. */
  private whenBack(goOn: () => unknown) {
    const { app } = this.ui;
    if (app.isShown) return;
    const leave = app.onChange(() => {
      leave();
      goOn();
    });
  }

  private async findEnds(name: string, originName: string | undefined, { city, currentLocation: given }: Surroundings) {
    const { map, whereabouts } = this.neighbours;
    const currentLocation = await whereabouts.find(given, fixLimit);
    const surroundings = { city, near: currentLocation && effectivePoint(currentLocation) };
    const place = await findPlace(map, name, surroundings);
    const origin = place && originName ? await findPlace(map, originName, surroundings) : undefined;
    return { currentLocation, place, origin };
  }
}
