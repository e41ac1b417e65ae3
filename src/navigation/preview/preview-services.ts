import type { AccessibilityServiceHelper } from "../../core/screen-reader/accessibility-service-helper.ts";
import type { NativeMapOperations } from "../../ui/map/native-map-operations.ts";
import type { JourneyStart } from "../setting-out/journey-start.ts";
import type { PlaceAnswerServices } from "./map/place-answer.ts";
import type { LineSearch } from "./ride/find-line-stops.ts";

/** What the pages of a way that isn't walked yet work with. */
export type PreviewServices = PlaceAnswerServices & {
  readonly journeys: JourneyStart;
  readonly reader: Pick<AccessibilityServiceHelper, "stopVoiceOver">;
  readonly maps: NativeMapOperations;
  readonly amap: LineSearch;
};
