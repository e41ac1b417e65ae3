import { useState } from "react";
import type { SubPoi } from "../../positioning/map-sdk/poi-result.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { NavigationApiService } from "../places/navigation-api-service.ts";
import type { Whereabouts } from "../places/whereabouts.ts";
import { routeConfirmRoute } from "../page-routes/route-confirm-route.ts";
import type { ShownPlace } from "./place-route.ts";
import { SubPoiPickerHelper } from "./sub-poi-picker-helper.tsx";

export type WayToNeighbours = {
  readonly api: Pick<NavigationApiService, "loadSubPlaces">;
  readonly whereabouts: Whereabouts;
};

/** Leads to a place, and first asks for the entrance where there is a choice. */
export function useWayTo({ api, whereabouts }: WayToNeighbours) {
  const { pages } = useUi();
  const [picker] = useState(() => new SubPoiPickerHelper(pages, api, whereabouts));
  return async ({ place, currentLocation }: ShownPlace, known?: readonly SubPoi[]) => {
    const chosen = await picker.pick({ place, currentLocation }, known);
    if (chosen) await pages.open(routeConfirmRoute, { place: chosen, currentLocation });
  };
}
