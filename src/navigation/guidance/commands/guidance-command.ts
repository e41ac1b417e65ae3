import type { LinkTurnCategory, SubLink } from "../way/sub-link.ts";
import type { LinkTurnDirection } from "../way/turn-direction.ts";
import type { SegmentInfo, TransitPhase, WalkingPhase, WalkingStage } from "./engine-state.ts";
import type { Maneuver } from "./maneuver.ts";

export type GuidanceType =
  | "stateUpdated"
  | "stepChanged"
  | "wayAwaited"
  | "calibrationStart"
  | "calibrationHint"
  | "calibrationComplete"
  | "headingDeviation"
  | "headingCorrect"
  | "offRoute"
  | "rerouteCalibration"
  | "subLinkProgress"
  | "approachingLinkTurn"
  | "approachingLinkJunction"
  | "linkTurnEntered"
  | "linkTurnEnded"
  | "multipleEventsMissed"
  | "facilityEntered"
  | "facilityExited"
  | "sdkNaviSound"
  | "walkingSegmentArrived"
  | "journeyArrived"
  | "transitPreview"
  | "transitApproaching"
  | "transitArrived"
  | "transitPassed"
  | "transitSignalLost"
  | "transitSignalFound"
  | "transitAstray"
  | "transitLineFound"
  | "rideNoticed"
  | "transitTransfer"
  | "obstacleAhead"
  | "obstacleNear"
  | "obstaclePassed";

/** All that may come with a command. Metres, seconds and degrees. */
type GuidanceDetails = {
  readonly dev: number;
  readonly dist: number;
  readonly step: number;
  readonly stepText: string;
  /** A spoken direction. */
  readonly dir: string;
  readonly stationName: string;
  readonly lineName: string;
  /** Among the lines of a ride. */
  readonly lineIndex: number;
  /** Where the next line goes. */
  readonly direction: string;
  readonly nextRoad: string;
  readonly trafficLight: boolean;
  readonly soundText: string;
  readonly segIndex: number;
  readonly linkIndex: number;
  readonly segment: SegmentInfo;
  readonly stage: WalkingStage;
  readonly phase: WalkingPhase;
  readonly transitPhase: TransitPhase;
  readonly paused: boolean;
  readonly stepIndex: number;
  readonly remain: number;
  readonly remainTime: number;
  readonly distToRoute: number;
  readonly headingOk: boolean;
  readonly calibrating: boolean;
  readonly remainingStops: number;
  readonly distanceToStation: number;
  readonly nextStopName: string;
  readonly routeRemain: number;
  readonly segRemain: number;
  readonly routeRemainTime: number;
  readonly iconTypeName: string;
  readonly roadName: string;
  readonly maneuver: Maneuver;
  readonly arrived: boolean;
  /** Whoever has left the way can't be led to it by another one. */
  readonly hasNoWay: boolean;
  readonly linkTurn: LinkTurnDirection;
  readonly cat: LinkTurnCategory;
  readonly subLink: SubLink;
  readonly lastSubLinkId: number;
  /** The command as it stands later, with the distance of then; nothing once it has been overtaken. */
  readonly later: () => GuidanceCommand | undefined;
};

/** One thing that the guidance has to tell. */
export type GuidanceCommand = { readonly type: GuidanceType } & {
  readonly [Detail in keyof GuidanceDetails]?: GuidanceDetails[Detail] | undefined;
};

export function printCommand({ type, dev, dist, step, dir, linkTurn, cat }: GuidanceCommand) {
  const parts = [
    `GuidanceType.${type}`,
    dev !== undefined && `dev=${dev.toFixed(1)}°`,
    dist !== undefined && `dist=${dist.toFixed(1)}m`,
    step !== undefined && `step=${step}`,
    dir !== undefined && `dir=${dir}`,
    type === "approachingLinkJunction" && linkTurn && `linkTurn=${linkTurn}`,
    type === "approachingLinkTurn" && cat && `cat=${cat}`,
    type === "approachingLinkTurn" && linkTurn && `dir=${linkTurn}`,
  ];
  return `GuidanceCommand(${parts.filter((part) => part !== false && part !== undefined).join(", ")})`;
}
