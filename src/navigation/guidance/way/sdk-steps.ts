import { z } from "zod";
import { stepActionFromText, type Step } from "../journey/step.ts";
import { linkFromJson } from "./link.ts";

const pointSchema = z
  .object({
    latitude: z.number().optional(),
    longitude: z.number().optional(),
    lat: z.number().optional(),
    lng: z.number().optional(),
  })
  .transform(({ latitude, longitude, lat, lng }) => ({ latitude: latitude ?? lat, longitude: longitude ?? lng }))
  .pipe(z.object({ latitude: z.number(), longitude: z.number() }));

const whole = z
  .number()
  .nullish()
  .transform((value) => (typeof value === "number" ? Math.trunc(value) : undefined));
const text = z
  .string()
  .nullish()
  .transform((value) => value ?? undefined);

const stepSchema = z
  .object({
    links: z.array(z.unknown()).nullish(),
    iconType: whole,
    distance: z.number().nullish(),
    length: z.number().nullish(),
    duration: whole,
    instruction: text,
    road: text,
    action: text,
    assistantAction: text,
    polyline: z.array(pointSchema).nullish(),
  })
  .transform(({ links, distance, length, duration = 0, instruction = "", action, polyline, ...step }): Step => ({
    ...step,
    instruction,
    distance: z.number().parse(distance ?? length),
    duration,
    points: polyline ?? [],
    action: stepActionFromText(action),
    links: (links ?? []).map(linkFromJson),
  }));

/** The way that the map SDK leads. Fails when a step can't be read. */
export const parseSdkSteps = (steps: readonly unknown[]): Step[] => steps.map((step) => stepSchema.parse(step));
