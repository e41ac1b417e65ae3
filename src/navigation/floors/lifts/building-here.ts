import { print } from "../../../core/print.ts";
import { TimeLimitError, withTimeLimit } from "../../../platform/waiting/time-limit.ts";
import type { AmapNativeService } from "../../../positioning/amap-native-service.ts";
import { nearestBuilding, type Building } from "../../../positioning/floors/building.ts";
import { effectivePoint } from "../../../positioning/map-sdk/location-data.ts";

const positionLimit = 4000;

/** The lift next to which the phone is, if the phone knows in time. */
export async function findBuildingHere(
  map: Pick<AmapNativeService, "getOnceLocation">,
  buildings: readonly Building[],
) {
  try {
    const place = await withTimeLimit(map.getOnceLocation(), positionLimit, "The position");
    return place && nearestBuilding(buildings, effectivePoint(place));
  } catch (error) {
    if (!(error instanceof TimeLimitError)) throw error;
    print("FloorDetectionBloc: GPS 自动匹配超时（4s），跳过");
    return undefined;
  }
}
