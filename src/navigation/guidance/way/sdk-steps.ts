import * as z from "zod/mini";
import { optionalText, optionalWhole } from "../../../positioning/map-sdk/map-fields.ts";
import { stepActionFromText, type Step } from "../journey/step.ts";
import { linkFromJson } from "./link.ts";

const degrees = z.optional(z.number());
const pointSchema = z.pipe(
  z.object({ latitude: degrees, longitude: degrees, lat: degrees, lng: degrees }),
  z.transform(({ latitude, longitude, lat, lng }) => ({
    latitude: z.number().parse(latitude ?? lat),
    longitude: z.number().parse(longitude ?? lng),
  })),
);

const stepSchema = z.pipe(
  z.object({
    links: z.nullish(z.array(z.unknown())),
    iconType: optionalWhole,
    distance: z.nullish(z.number()),
    length: z.nullish(z.number()),
    duration: optionalWhole,
    instruction: optionalText,
    road: optionalText,
    action: optionalText,
    assistantAction: optionalText,
    polyline: z.nullish(z.array(pointSchema)),
  }),
  z.transform(({ links, distance, length, duration = 0, instruction = "", action, polyline, ...step }): Step => ({
    ...step,
    instruction,
    distance: z.number().parse(distance ?? length),
    duration,
    points: polyline ?? [],
    action: stepActionFromText(action),
    links: (links ?? []).map(linkFromJson),
  })),
);

/** The way that the map SDK leads. Fails when a step can't be read. */
export const parseSdkSteps = (steps: readonly unknown[]): Step[] => steps.map((step) => stepSchema.parse(step));
