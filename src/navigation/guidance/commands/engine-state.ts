import type { Segment } from "../journey/journey.ts";

export type WalkingStage = "preparing" | "calibrating" | "navigating" | "rerouting" | "arrived";
export type WalkingPhase = "followingRoute";
export type TransitPhase = "onBoard" | "approaching" | "passed";
/** Whether the journey's page is in front of the user. */
export type NavigationVisibility = "visible" | "hidden";

/** A leg and its place in the journey. */
export type SegmentInfo = { readonly index: number; readonly segment: Segment };

/** How far the leg under way has come. */
export type EngineState = {
  readonly seg: SegmentInfo;
  readonly walking: WalkingPhase;
  readonly paused: boolean;
  readonly step: number;
  readonly remain: number;
  readonly remainTime: number;
  readonly distToRoute: number;
  /** Degrees, positive when the way lies to the right. */
  readonly deviation?: number | undefined;
  readonly headingOk: boolean;
  readonly calibrating: boolean;
};

const printSegmentInfo = ({ index, segment }: SegmentInfo) => `SegmentInfo(#${index}, SegmentType.${segment.type})`;
export const printEngineState = ({ seg, walking, step, remain, remainTime, paused }: EngineState) =>
  `EngineState(seg: ${printSegmentInfo(seg)}, walking: WalkingPhase.${walking}, step: ${step}, ` +
  `remain: ${remain}m/${remainTime}s, paused: ${paused})`;
