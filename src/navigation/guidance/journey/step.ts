import { printedReal } from "../../../core/printed-form.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import { turnNames } from "../../../positioning/map-sdk/turn-names.ts";
import type { Link } from "../way/link.ts";

/** What one does at a step's end. */
export type StepAction =
  | "straight"
  | "turnLeft"
  | "turnRight"
  | "slightLeft"
  | "slightRight"
  | "sharpLeft"
  | "sharpRight"
  | "uturn"
  | "arrive";

/** What one walks on, or through. */
export type StepFacility =
  | "unknown"
  | "crosswalk"
  | "overpass"
  | "underpass"
  | "stairs"
  | "escalator"
  | "elevator"
  | "building"
  | "subway"
  | "trafficLight";

/** A stretch of a walk, up to the place where something is to be done. Metres and seconds. */
export type Step = {
  /** Empty when there is none. */
  readonly instruction: string;
  readonly distance: number;
  readonly duration: number;
  readonly points: readonly LatLng[];
  readonly action: StepAction;
  readonly facility?: StepFacility | undefined;
  readonly road?: string | undefined;
  readonly links?: readonly Link[] | undefined;
  /** The map SDK's number for what follows the step. */
  readonly iconType?: number | undefined;
  /** What the map SDK adds to the action, as that the goal lies across a road. */
  readonly assistantAction?: string | undefined;
};

export const printStep = ({ action, distance, instruction }: Step) =>
  `Step(StepAction.${action}, ${printedReal(distance)}m, "${instruction}")`;

const actions: ReadonlyMap<string, StepAction> = new Map([
  ...Object.entries(turnNames).map(([turn, name]): [string, StepAction] => [name, turn as keyof typeof turnNames]),
  ["掉头", "uturn"],
  ["到达", "arrive"],
  ["到达目的地", "arrive"],
]);

/** Only the map SDK's whole texts count: "请左转" is straight on. */
export const stepActionFromText = (text: string | undefined): StepAction => actions.get(text ?? "") ?? "straight";
