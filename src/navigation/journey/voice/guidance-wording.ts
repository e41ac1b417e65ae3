import type { TtsPriority } from "../../../speech/output/speech-utterance.ts";
import type { GuidanceCommand } from "../../guidance/commands/guidance-command.ts";
import type { Journey } from "../../guidance/journey/journey.ts";
import type { NavigationSpeechCategory } from "../../guidance/navigation-tts-helper.ts";
import {
  ahead300mText,
  appendArrivalDetail,
  approachingStationText,
  arrivedGetOffText,
  astrayText,
  deviationText,
  headingDeviationText,
  navigationStartText,
  passedStationText,
  rerouteText,
  signalFoundText,
  signalLostText,
} from "../../guidance/sentences/journey-sentences.ts";
import { describeWayCommand } from "../../guidance/sentences/way-sentences.ts";
import { simplifyTransitName } from "../../routes/transit-line.ts";
import { rideSummary, stationText } from "../riding/ride-texts.ts";
import type { Saying } from "./journey-voice.ts";

export type PlaceOnJourney = { readonly journey: Journey; readonly index: number };

/** How a command is said, and whether it is also read on the page. */
export type Wording = Pick<Saying, "topic" | "category" | "priority" | "isLasting" | "tellsAhead" | "isReminder"> & {
  readonly text: (command: GuidanceCommand) => string;
  /** The maneuver shown beside it; without one it isn't shown. */
  readonly icon?: "engine" | "straight" | "arrived";
  /** On the page, if it isn't what is said. */
  readonly shown?: string;
};

export const noRoute = "路线规划失败，请按重新规划路线再试一次";

type Kind = Omit<Wording, "topic" | "category" | "priority" | "text">;

const as = (
  topic: string,
  category: NavigationSpeechCategory,
  priority: TtsPriority,
  text: Wording["text"],
  kind: Kind = {},
): Wording => ({ topic, category, priority, text, ...kind });

/** What the walk to a leg's end leads to: the stop where the next ride begins, or the goal. */
export function nextTargetName({ journey, index }: PlaceOnJourney) {
  const next = journey.path.segments[index + 1];
  return next?.transit ? stationText(next.transit.departureStop.name) : journey.destinationName;
}

/** Nothing for commands that are only felt or shown. */
export function wordingOf(command: GuidanceCommand, place: PlaceOnJourney): Wording | undefined {
  const { journey, index } = place;
  switch (command.type) {
    case "calibrationStart": {
      const leg = journey.path.segments[index] ?? journey.path.segments[0];
      const text = ({ dir }: GuidanceCommand) => navigationStartText(dir, leg?.distance ?? 0, leg?.duration ?? 0);
      return as("start", "nav_instruction", "critical", text, { isLasting: true, icon: "straight" });
    }
    case "calibrationHint":
      return as("heading", "nav_heading", "normal", ({ dev }) => (dev === undefined ? "" : deviationText(dev)));
    case "headingDeviation":
      return as("heading", "nav_heading", "normal", ({ dev }) => (dev === undefined ? "" : headingDeviationText(dev)));
    case "calibrationComplete":
    case "headingCorrect":
      return as("heading", "nav_heading", "critical", () => "方向正确");
    case "offRoute":
      return as("route", "nav_reroute", "high", ({ hasNoWay }) => `您已偏离路线${hasNoWay ? `，${noRoute}` : ""}`, {
        isLasting: true,
      });
    case "rerouteCalibration":
      return as("route", "nav_reroute", "high", ({ dir }) => rerouteText(dir), { isLasting: true, icon: "straight" });
    case "journeyArrived": {
      const { destinationName: goal } = journey;
      const shown = `已到达目的地\n${goal}`;
      return as(
        "arrival",
        "nav_arrival",
        "critical",
        ({ stepText }) => `您已到达目的地，${goal}${stepText ? `，${stepText}` : ""}`,
        arrival(shown),
      );
    }
    case "walkingSegmentArrived": {
      const { stationName } = command;
      return stationName
        ? as("arrival", "nav_arrival", "critical", () => `您已到达${stationName}`, arrival())
        : undefined;
    }
    case "rideNoticed": {
      const ride = journey.path.segments[index]?.transit;
      return as("ride", "nav_instruction", "high", () => (ride ? rideSummary(ride) : ""));
    }
    case "transitPreview": {
      const text = ({ stationName, dist }: GuidanceCommand) => ahead300mText(stationName, dist);
      return as("ride", "nav_instruction", "high", text, { icon: "engine" });
    }
    case "transitApproaching": {
      const text = ({ stationName }: GuidanceCommand) => approachingStationText(stationName);
      return as("ride", "nav_instruction", "high", text, { icon: "engine" });
    }
    case "transitArrived": {
      const text = ({ stationName }: GuidanceCommand) => arrivedGetOffText(stationName);
      return as("ride", "nav_instruction", "critical", text, { isLasting: true, icon: "engine" });
    }
    case "transitPassed": {
      const text = ({ stationName }: GuidanceCommand) => passedStationText(stationName);
      return as("ride", "nav_instruction", "critical", text, { isLasting: true, icon: "engine" });
    }
    case "transitSignalLost":
    case "transitSignalFound": {
      const words = command.type === "transitSignalLost" ? signalLostText : signalFoundText;
      const text = ({ stationName }: GuidanceCommand) => words(stationName);
      return as("signal", "nav_instruction", "high", text, { isLasting: true });
    }
    case "transitAstray": {
      const text = ({ lineName = "" }: GuidanceCommand) => astrayText(simplifyTransitName(lineName, false));
      return as("ride", "nav_instruction", "high", text, { isLasting: true, icon: "engine" });
    }
    default:
      return wordingOnTheWay(command, place);
  }
}

const arrival = (shown?: string): Kind => ({ isLasting: true, icon: "arrived", ...(shown && { shown }) });

function wordingOnTheWay(command: GuidanceCommand, place: PlaceOnJourney): Wording | undefined {
  const piece = command.subLink?.index ?? "";
  switch (command.type) {
    case "sdkNaviSound": {
      const text = (sound: GuidanceCommand) => appendArrivalDetail(sound, nextTargetName(place));
      // Stairs ahead, or no satellites: neither takes the other's place.
      return as(`sdk ${command.soundText}`, "nav_instruction", "high", text, { isLasting: true, icon: "engine" });
    }
    // Of two in a row, the first must not go for the second.
    case "approachingLinkJunction":
      return onTheWay(command, `ahead ${piece}`, "high", { tellsAhead: true, icon: "straight" });
    case "approachingLinkTurn":
      return onTheWay(command, `ahead ${piece}`, "high", { tellsAhead: true, icon: "engine" });
    case "linkTurnEntered":
      return onTheWay(command, "here", "critical", { icon: "engine" });
    case "linkTurnEnded":
      return as("here", "nav_turn", "high", () => "弯道结束，请沿当前道路直行", { icon: "engine" });
    case "facilityEntered":
    case "facilityExited":
      return onTheWay(command, `passage ${piece}`, "high", { icon: "engine" });
    case "multipleEventsMissed":
      return as("here", "nav_instruction", "critical", () => "刚才错过多个导航点，请对准当前正确方向", {
        icon: "engine",
      });
    case "subLinkProgress": {
      const kind: Kind = { isReminder: true, tellsAhead: true, icon: "engine" };
      return { ...onTheWay(command, "progress", "normal", kind), category: "nav_instruction" };
    }
    default:
      return undefined;
  }
}

/** What has to be done now can't wait. */
function onTheWay(command: GuidanceCommand, topic: string, priority: TtsPriority, kind: Kind): Wording {
  const isNow = describeWayCommand(command).startsWith("现在");
  return as(topic, "nav_turn", isNow ? "critical" : priority, describeWayCommand, kind);
}
