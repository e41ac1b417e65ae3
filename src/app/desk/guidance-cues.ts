import type { NavigationTtsHelper } from "../../navigation/cues/navigation-tts-helper.ts";
import type { NavigationVibrationHelper } from "../../navigation/cues/navigation-vibration-helper.ts";
import * as journey from "../../navigation/guidance/sentences/journey-sentences.ts";
import * as way from "../../navigation/guidance/sentences/way-sentences.ts";
import { splitLink } from "../../navigation/guidance/way/split-link.ts";
import type { SubLink } from "../../navigation/guidance/way/sub-link.ts";

const latitude = 31.23;
const [path] = splitLink(
  {
    length: 38,
    coordinates: [
      { latitude, longitude: 121.47 },
      { latitude, longitude: 121.4704 },
    ],
    hasTrafficLight: false,
    roadName: "中山路",
  },
  0,
  0,
);

const place = (details: Omit<way.PlaceAhead, "subLink">, piece: Partial<SubLink> = {}) => ({
  ...details,
  subLink: { ...path!, road: "中山路", ...piece },
});

type Cue = {
  readonly text: string;
  readonly vibration?: "offRouteVibrate" | "arrivalVibrate" | "strongVibrateOneSecond";
};

/** One of each kind of thing that a walk or a ride tells. */
const cues: readonly Cue[] = [
  { text: journey.navigationStartText("东", 1250, 1080) },
  { text: journey.headingDeviationText(-40) },
  { text: way.describeFollowRoad(place({ dist: 35 })) },
  { text: way.describeUpcomingTurn(place({ dist: 20, linkTurn: "turnRight", cat: "line" })) },
  {
    text: way.describeCrossingAhead(place({ dist: 30 }, { type: "crossAndTurn", exitDir: "turnRight", tl: true })),
  },
  {
    text: way.describeCurrentManeuver(place({ linkTurn: "turnRight", cat: "line" })),
    vibration: "strongVibrateOneSecond",
  },
  {
    text: way.describeCurrentManeuver(place({ linkTurn: "slightRight", cat: "curve" }, { acc: 90, pathLen: 63.8 })),
    vibration: "strongVibrateOneSecond",
  },
  {
    text: way.describeUpcomingPassage(place({ dist: 20 }, { facilityAction: "enterOverpass" })),
  },
  { text: journey.rerouteText("北"), vibration: "offRouteVibrate" },
  { text: journey.obstacleAheadText() },
  { text: journey.approachingStationText("深大") },
  { text: journey.arrivedGetOffText("深大"), vibration: "strongVibrateOneSecond" },
  { text: journey.transferInStationText("往机场方向", "2号线") },
];

/** Lets each be heard and felt without a walk. */
export const guidanceCues = (voice: () => NavigationTtsHelper, vibration: () => NavigationVibrationHelper) => [
  ...cues.map(({ text, vibration: pattern }) => ({
    name: text,
    start: () => {
      void voice().speakInstructionText(text);
      if (pattern) void vibration()[pattern]();
    },
  })),
  {
    name: "您已到达目的地，深圳大学",
    start: () => {
      void voice().speakDestinationArrived("深圳大学");
      void vibration().arrivalVibrate();
    },
  },
];
