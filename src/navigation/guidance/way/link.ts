import { z } from "zod";
import { printed, printedReal } from "../../../core/printed-form.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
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

const linkSchema = z.object({
  length: z.number(),
  coordinates: z.array(z.object({ lat: z.number(), lng: z.number() })).nullish(),
  roadName: z.string().nullish(),
  hasTrafficLight: z.boolean().nullish(),
  formWay: z.number().nullish(),
});

/** Fails on a missing length and on values of a wrong kind. */
export function linkFromJson(json: unknown): Link {
  const { length, coordinates, roadName, hasTrafficLight, formWay } = linkSchema.parse(json);
  return {
    length,
    coordinates: (coordinates ?? []).map(({ lat, lng }) => ({ latitude: lat, longitude: lng })),
    roadName: roadName ?? undefined,
    hasTrafficLight: hasTrafficLight ?? false,
    formWay: typeof formWay === "number" ? Math.trunc(formWay) : undefined,
  };
}

export const printLink = ({ length, roadName }: Link) => `Link(${printedReal(length)}m, road: ${printed(roadName)})`;
