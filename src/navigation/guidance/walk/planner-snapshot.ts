import type { LocationMode, RouteAttachedLocation } from "../../../positioning/map-sdk/location-data.ts";
import type { WalkingStage } from "../commands/engine-state.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { Maneuver } from "../commands/maneuver.ts";
import type { Step } from "../journey/step.ts";

/** What the guidance knows at one moment, by the names under which developers read it. */
export type PlannerSnapshot = {
  readonly seg: number | undefined;
  readonly link: number | undefined;
  readonly point: number | undefined;
  readonly routeRemain: number | undefined;
  readonly remainTime: number | undefined;
  readonly lastSegRemain: number | undefined;
  readonly currentRoad: string | undefined;
  readonly nextRoad: string | undefined;
  readonly icon: string | undefined;
  readonly maneuver: Maneuver | undefined;
  /** The map SDK leads. */
  readonly firstSound: boolean;
  /** The step that was told last. */
  readonly prevSeg: number | undefined;
  /** For each step that turns at traffic lights, whether one crosses first. */
  readonly order: ReadonlyMap<number, boolean>;
  readonly info: "过马路" | "";
  readonly beforeTurn: boolean;
  /** What has been told of the pieces of the way near the walker. */
  readonly fired: ReadonlySet<string>;
  readonly walked: number;
  readonly lastBroadcast: number;
  readonly initial: number;
  readonly steps: readonly Step[];
  readonly deviation: number | undefined;
  readonly offRouteCount: number;
  readonly calibrating: boolean;
  readonly stage: WalkingStage;
  readonly gpsLat: number | undefined;
  readonly gpsLng: number | undefined;
  readonly gpsValid: boolean | undefined;
  readonly attached: RouteAttachedLocation | undefined;
  readonly mode: LocationMode | undefined;
  /** Metres between the fix and where guidance has put it onto the way. */
  readonly drift: number | undefined;
};

/** Each command, and the state after it. */
export type PlannerDebugEvent = {
  readonly timestamp: Date;
  readonly command: GuidanceCommand;
  readonly snapshot: PlannerSnapshot;
};
