import * as z from "zod/mini";
import { printed, printedReal } from "../../../core/printed-form.ts";
import { pointOf } from "../../../positioning/known-address.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import { optionalText, optionalWhole } from "../../../positioning/map-sdk/map-fields.ts";
import type { StepFacility } from "../journey/step.ts";

/** What happens at the end of a link, where the ground changes. */
export type LinkFacilityAction = "enterOverpass" | "exitOverpass" | "enterUnderpass" | "exitUnderpass";

/** The smallest part of a step that the map SDK tells of. */
export type Link = {
  readonly length: number;
  /** May be fewer than two. */
  readonly coordinates: readonly LatLng[];
  readonly roadName?: string | undefined;
  /** At its end. */
  readonly hasTrafficLight: boolean;
  /** The map SDK's number for the kind of road: `formWays` names those that matter. */
  readonly formWay?: number | undefined;
  readonly facility?: StepFacility | undefined;
  readonly facilityAction?: LinkFacilityAction | undefined;
};

export const formWays = { mainRoad: 1, insideJunction: 2, sideRoad: 7 } as const;

/** Points that the map SDK's guide sends. */
export const guidePoints = z.pipe(
  z.nullish(z.array(z.object({ lat: z.number(), lng: z.number() }))),
  z.transform((list): readonly LatLng[] => (list ?? []).map(pointOf)),
);
const linkSchema = z.object({
  length: z.number(),
  coordinates: guidePoints,
  roadName: optionalText,
  hasTrafficLight: z.pipe(
    z.nullish(z.boolean()),
    z.transform((value) => value ?? false),
  ),
  formWay: optionalWhole,
});

/** Fails on a missing length and on values of a wrong kind. */
export const linkFromJson = (json: unknown): Link => linkSchema.parse(json);

export const printLink = ({ length, roadName }: Link) => `Link(${printedReal(length)}m, road: ${printed(roadName)})`;
