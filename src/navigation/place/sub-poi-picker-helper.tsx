import { useEffect } from "react";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { withTimeLimit } from "../../platform/waiting/time-limit.ts";
import type { PoiResult, SubPoi } from "../../positioning/map-sdk/poi-result.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { ModalRoute } from "../../ui/dialogs/modal-route.tsx";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import type { PageStack } from "../../ui/pages/page-stack.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import type { NavigationApiService } from "../places/navigation-api-service.ts";
import type { Whereabouts } from "../places/whereabouts.ts";
import type { ShownPlace } from "./place-route.ts";
import { orderSubPlaces, placeOfSubPoi } from "./sub-place-order.ts";
import { SubPlaceSheet, type SubPlaceChoice } from "./sub-place-sheet.tsx";

const looking = "正在查找入口";
const loadLimit = 8000;
const fixLimit = 2000;

/** Finds out to which entrance of a place the user wants, and asks only where there is a choice. */
export class SubPoiPickerHelper {
  constructor(
    private readonly pages: PageStack,
    private readonly api: Pick<NavigationApiService, "loadSubPlaces">,
    private readonly whereabouts: Whereabouts,
  ) {}

  /** The entrance, or the place itself where there is none to choose; nothing when the user doesn't want to go on. */
  async pick({ place, currentLocation }: ShownPlace, known?: readonly SubPoi[]): Promise<PoiResult | undefined> {
    const { id } = this.pages.top;
    const finding = this.whereabouts.point(currentLocation, fixLimit);
    let subPois = known;
    if (!subPois) {
      const loaded = await this.pages.openDialog<Loading, Loaded>("SubPlacesLoading", LoadingDialog, this.load(place));
      if (!loaded) return undefined;
      ({ subPois } = loaded);
    }
    if (subPois.length < 2) return place;
    const position = await finding;
    // Meanwhile the user may have gone back, or pressed again.
    if (this.pages.top.id !== id) return undefined;
    const { ordered, nearest } = orderSubPlaces(subPois, position);
    const choice: SubPlaceChoice = { main: place, subPois: ordered, nearest };
    const part = await this.pages.openDialog<SubPlaceChoice, SubPoi>("SubPlaceSheet", SubPlaceSheet, choice);
    return part && placeOfSubPoi(place, part);
  }

  private async load(place: PoiResult): Loading {
    try {
      return await withTimeLimit(this.api.loadSubPlaces(place), loadLimit, "The entrances");
    } catch (error) {
      print(() => `SubPoiPickerHelper: 加载失败 - ${printed(error)}`);
      return { subPois: [] };
    }
  }
}

type Loaded = { readonly subPois: readonly SubPoi[] };
type Loading = Promise<Loaded>;

/** Stands until the entrances are known; only the back key ends it early. */
function LoadingDialog({ args, close }: PageProps<Loading, Loaded>) {
  const { screenReader } = useUi().platform;
  // A screen reader says by itself what the dialog is called.
  useWaitingAnnouncement(screenReader.isOn ? "请稍候" : looking);
  useEffect(() => {
    void args.then(close);
  }, [args]);
  return (
    <ModalRoute label={looking} isDismissable={false} onClose={() => close()}>
      <ProgressRing label={looking} />
    </ModalRoute>
  );
}
