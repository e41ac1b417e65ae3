import { z } from "zod";
import type { SdkProgress } from "../walk/walking-planner.ts";

const whole = z
  .number()
  .nullish()
  .transform((value) => (typeof value === "number" ? Math.trunc(value) : undefined));
const text = z
  .string()
  .nullish()
  .transform((value) => value ?? undefined);

const progressSchema = z.object({
  routeRemainDistance: whole,
  routeRemainTime: whole,
  segmentRemainDistance: whole,
  currentSegmentIndex: whole,
  currentLinkIndex: whole,
  iconTypeName: text,
  currentRoadName: text,
  nextRoadName: text,
});

const pointSchema = z
  .object({ lat: z.number(), lng: z.number() })
  .transform(({ lat, lng }) => ({ latitude: lat, longitude: lng }));
const rerouteSchema = z.object({ polyline: z.array(pointSchema).nullish(), routeLength: whole, routeTime: whole });

/** Where the map SDK sees the walker; nothing when it doesn't say how far the next step is. Fails on values of a wrong kind. */
export function readProgress(info: unknown): SdkProgress | undefined {
  const { segmentRemainDistance, ...rest } = progressSchema.parse(info);
  if (segmentRemainDistance === undefined) return undefined;
  return {
    segmentRemain: segmentRemainDistance,
    routeRemain: rest.routeRemainDistance,
    routeRemainTime: rest.routeRemainTime,
    stepIndex: rest.currentSegmentIndex,
    linkIndex: rest.currentLinkIndex,
    iconTypeName: rest.iconTypeName,
    roadName: rest.currentRoadName,
    nextRoadName: rest.nextRoadName,
  };
}

/** A new way in place of the last one. Fails on values of a wrong kind. */
export const readReroute = (route: unknown) => rerouteSchema.parse(route);
