import { expect, test } from "vitest";
import { printPreviewSegment } from "../../preview/walk/preview-segment.ts";
import type { Segment } from "../journey/journey.ts";
import type { SubLink } from "../way/sub-link.ts";
import { printEngineState } from "./engine-state.ts";
import { printCommand } from "./guidance-command.ts";
import { maneuverFromIconName, printManeuver } from "./maneuver.ts";

const curve = { dist: 12, cat: "curve", linkTurn: "turnLeft", subLink: {} as SubLink } as const;
const walk: Segment = { type: "walking", distance: 90, duration: 80, position: "only", steps: [] };
const progress = { step: 2, remain: 40, remainTime: 35, distToRoute: 1, headingOk: true, calibrating: false };

test.each([
  [
    printCommand({ type: "approachingLinkTurn", ...curve }),
    "GuidanceCommand(GuidanceType.approachingLinkTurn, dist=12.0m, cat=curve, dir=turnLeft)",
  ],
  [
    printEngineState({ seg: { index: 0, segment: walk }, walking: "followingRoute", paused: false, ...progress }),
    "EngineState(seg: SegmentInfo(#0, SegmentType.walking), walking: WalkingPhase.followingRoute, step: 2, remain: 40m/35s, paused: false)",
  ],
  [
    printManeuver(maneuverFromIconName("walk_stair")),
    "Maneuver(action: null, facility: StepFacility.stairs, junction: null, arrival: false)",
  ],
  [
    printPreviewSegment({
      directionWord: "东",
      distance: 90,
      endTurn: "turnLeft",
      instruction: "向东走90米",
      links: [],
      destinationSide: "unknown",
    }),
    'GuideStep(orient=东 road="" facility=- len=90m turn=turnLeft action="" side=unknown subLinks=0 instruction="向东走90米")',
  ],
])("the log shows %s", (printed, expected) => expect(printed).toBe(expected));
