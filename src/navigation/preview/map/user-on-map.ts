import { turnBetween } from "../../../positioning/compass-name.ts";
import type { CompassService } from "../../../positioning/compass-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";
import { effectivePoint, type LocationData } from "../../../positioning/map-sdk/location-data.ts";
import type { NativeMapOperations } from "../../../ui/map/native-map-operations.ts";

export type UserOnMapServices = {
  readonly maps: NativeMapOperations;
  readonly provider: Pick<LocationProvider, "here" | "onLocation">;
  readonly compass: Pick<CompassService, "heading" | "onHeading">;
};

/** In degrees: a hand isn't steadier. */
const smallestTurn = 5;

/** Keeps the user's marker on a map where they are, pointing where the phone points. Returns its end. */
export function showUserOnMap({ maps, provider, compass }: UserOnMapServices, viewId: number) {
  let heading = compass.heading ?? 0;
  let place = provider.here;
  const mark = () => place && void maps.addUserMarker(viewId, effectivePoint(place), heading);
  mark();
  const endings = [
    provider.onLocation((location: LocationData) => {
      place = location;
      mark();
    }),
    compass.onHeading((turned) => {
      if (turnBetween(turned, heading) < smallestTurn) return;
      heading = turned;
      mark();
    }),
  ];
  return () => {
    for (const end of endings) end();
  };
}
