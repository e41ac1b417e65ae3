import { printed } from "../../../core/printed-form.ts";
import type { StepAction, StepFacility } from "../journey/step.ts";

export type JunctionType = "enterRoundabout" | "outRoundabout" | "enterBuilding" | "leaveBuilding";

/** What the map SDK's present icon means: one of the first three, or the arrival. */
export type Maneuver = {
  readonly action?: StepAction | undefined;
  readonly facility?: StepFacility | undefined;
  readonly junction?: JunctionType | undefined;
  readonly arrival: boolean;
};

const maneuvers: ReadonlyMap<string, Omit<Maneuver, "arrival">> = new Map([
  ["enter_roundabout", { junction: "enterRoundabout" }],
  ["out_roundabout", { junction: "outRoundabout" }],
  ["walk_enter", { junction: "enterBuilding" }],
  ["walk_out", { junction: "leaveBuilding" }],
  ["left", { action: "turnLeft" }],
  ["right", { action: "turnRight" }],
  ["slight_left", { action: "slightLeft" }],
  ["slight_right", { action: "slightRight" }],
  ["left_back", { action: "sharpLeft" }],
  ["right_back", { action: "sharpRight" }],
  ["left_around", { action: "uturn" }],
  ["right_around", { action: "uturn" }],
  ["walk_crosswalk", { facility: "crosswalk" }],
  ["walk_traffic_light", { facility: "crosswalk" }],
  ["walk_low_cross", { facility: "crosswalk" }],
  ["walk_stair", { facility: "stairs" }],
  ["walk_escalator", { facility: "escalator" }],
  ["walk_lift", { facility: "elevator" }],
  ["walk_bridge", { facility: "overpass" }],
  ["walk_flyover", { facility: "overpass" }],
  ["walk_tunnel", { facility: "underpass" }],
]);

/** An icon that isn't known leads straight on. */
export function maneuverFromIconName(name: string | undefined): Maneuver {
  if (!name) return { arrival: false };
  if (name === "arrived" || name === "arrived_waypoint") return { arrival: true };
  return { ...(maneuvers.get(name) ?? { action: "straight" }), arrival: false };
}

export function printManeuver({ action, facility, junction, arrival }: Maneuver) {
  const member = (type: string, value: string | undefined) => printed(value && `${type}.${value}`);
  return (
    `Maneuver(action: ${member("StepAction", action)}, facility: ${member("StepFacility", facility)}, ` +
    `junction: ${member("JunctionType", junction)}, arrival: ${arrival})`
  );
}
