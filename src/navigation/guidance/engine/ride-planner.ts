import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { Segment } from "../journey/journey.ts";
import type { SegmentPlanner } from "./segment-planner.ts";

export type RideSurroundings = {
  readonly emit: (command: GuidanceCommand) => void;
  /** Where a ride that is only played has got to. */
  readonly moveTo: (place: LatLng) => void;
};

/** Counts the stops of one ride. */
export interface RidePlanner extends SegmentPlanner {
  activate(segment: Segment, segmentIndex: number): void | Promise<void>;
  /** Each position of the phone, also those that it has played itself. */
  locate(location: LocationData): void;
  switchLine(alternativeIndex: number): void;
}
