import * as z from "zod/mini";
import { displaySteps } from "./display-steps.ts";
import { type LatLng, points } from "./lat-lng.ts";
import { type SdkMap, sdkMaps, whole } from "./map-fields.ts";
import { readRouteStep, type RouteStep } from "./route-step.ts";
import { formatDurationText, formatRouteDistance } from "../spoken-measures.ts";

export type RouteEnds = {
  readonly originLocation: LatLng;
  readonly originName: string;
  readonly destinationLocation: LatLng;
  readonly destination: string;
};

const figures = {
  distance: whole,
  duration: whole,
  trafficLightCount: whole,
  turnCount: whole,
  crosswalkCount: whole,
  flyoverCount: whole,
  underpassCount: whole,
  stairCount: whole,
  escalatorCount: whole,
  elevatorCount: whole,
};
const route = z.object({ ...figures, steps: sdkMaps, polyline: points });

/** A way on foot. */
export type RouteInfo = RouteEnds &
  Readonly<Record<keyof typeof figures, number>> & {
    /** Its place in the reply, from 0. */
    readonly routeIndex: number;
    readonly label?: string;
    readonly steps: readonly RouteStep[];
    readonly nativeSteps: readonly RouteStep[];
    readonly polyline: readonly LatLng[];
  };

/** Reads a way of the map SDK. Fails when a field is of the wrong kind. */
export function readRouteInfo(map: SdkMap, ends: RouteEnds, routeIndex = 0): RouteInfo {
  const { steps = [], polyline, trafficLightCount, ...others } = route.parse(map);
  const nativeSteps = steps.map(readRouteStep);
  return {
    ...ends,
    ...others,
    routeIndex,
    ...(routeIndex === 0 && { label: "推荐" }),
    trafficLightCount: Math.max(0, trafficLightCount),
    steps: displaySteps(nativeSteps),
    nativeSteps,
    polyline: polyline.length > 0 ? polyline : nativeSteps.flatMap((native) => native.polyline),
  };
}

export const printRouteInfo = ({ destination, distance, duration }: RouteInfo) =>
  `RouteInfo(destination: ${destination}, distance: ${formatRouteDistance(distance)}, duration: ${formatDurationText(duration)})`;
