import * as z from "zod/mini";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { type LatLng, points } from "./lat-lng.ts";
import { optionalText, optionalWhole, type SdkMap, sdkMaps, whole } from "./map-fields.ts";

/** One step of a way on foot. */
export type RouteStep = {
  /** The map SDK's own words. */
  readonly instruction: string;
  /** "东", "西北" … */
  readonly orientation: string;
  readonly road?: string;
  readonly distance: number;
  readonly duration: number;
  /** What to do once the step is walked. */
  readonly action?: string;
  readonly assistantAction?: string;
  readonly polyline: readonly LatLng[];
  /** What the app shows and says for the step. */
  readonly displayInstruction?: string;
  readonly links?: readonly SdkMap[];
  readonly iconType?: number;
};

/** The value's text form. */
const textForm = z.pipe(
  z.optional(z.unknown()),
  z.transform((value) => (value === null || value === undefined ? undefined : String(value as string))),
);
const step = z.pipe(
  z.object({
    instruction: textForm,
    orientation: textForm,
    road: optionalText,
    distance: whole,
    duration: whole,
    action: textForm,
    assistantAction: textForm,
    polyline: points,
    links: sdkMaps,
    iconType: optionalWhole,
  }),
  z.transform(({ instruction = "", orientation = "", ...rest }): RouteStep => ({ instruction, orientation, ...rest })),
);

/** Fails when a field is of the wrong kind. */
export function readRouteStep(map: SdkMap): RouteStep {
  const { instruction, orientation, action, distance } = map;
  print(() => {
    const words = `instruction=${printed(instruction)}, orientation=${printed(orientation)}, action=${printed(action)}`;
    return `RouteStep.fromNativeJson: ${words}, distance=${printed(distance)}`;
  });
  return step.parse(map);
}

export const printRouteStep = ({ instruction, distance }: RouteStep) =>
  `RouteStep(instruction: ${instruction}, distance: ${distance}m)`;
