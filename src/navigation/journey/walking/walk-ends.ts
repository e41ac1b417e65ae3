import type { JourneyState } from "../journey-state.ts";
import { segmentIndexOf } from "../journey-state.ts";
import { nextTargetName } from "../voice/guidance-wording.ts";

/** Where the present walk begins and ends, and what its end is called. */
export function walkEnds(state: JourneyState) {
  const { journey, currentSegment } = state;
  const { segments } = journey.path;
  const index = segmentIndexOf(state);
  const walk = currentSegment?.segment ?? segments[index];
  return {
    start: walk?.start ?? segments[index - 1]?.transit?.arrivalStop.location ?? journey.origin,
    end: walk?.end ?? segments[index + 1]?.transit?.departureStop.location ?? journey.destination,
    name: nextTargetName({ journey, index }),
    placeId: walk?.destinationId,
  };
}
