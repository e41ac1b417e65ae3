import type { LatLng } from "../../../positioning/lat-lng.ts";
import { linkFromJson } from "../way/link.ts";
import type { Journey, Segment } from "./journey.ts";
import { stepActionFromText, type Step } from "./step.ts";

/** What a journey takes over from a step of the map SDK's walking route. */
export type RouteStepForJourney = {
  readonly instruction: string;
  readonly distance: number;
  readonly duration: number;
  readonly polyline: readonly LatLng[];
  readonly action?: string | undefined;
  readonly road?: string | undefined;
  readonly links?: readonly Readonly<Record<string, unknown>>[] | undefined;
  readonly iconType?: number | undefined;
};

/** What a journey takes over from the map SDK's walking route. */
export type RouteForJourney = {
  readonly distance: number;
  readonly duration: number;
  readonly label?: string | undefined;
  readonly trafficLightCount: number;
  readonly stairCount: number;
  readonly originLocation: LatLng;
  readonly destinationLocation: LatLng;
  readonly destination: string;
  readonly steps: readonly RouteStepForJourney[];
  readonly polyline: readonly LatLng[];
};

/** Fails when a link can't be read. */
export function stepFromRouteStep(step: RouteStepForJourney): Step {
  const { instruction, distance, duration, polyline, action, road, links, iconType } = step;
  return {
    instruction,
    distance,
    duration,
    points: polyline,
    action: stepActionFromText(action),
    road,
    links: links?.map(linkFromJson),
    iconType,
  };
}

export function journeyFromRouteInfo(route: RouteForJourney, destinationName?: string, currentIndex = 0): Journey {
  const { distance, duration, polyline, originLocation, destinationLocation } = route;
  const segment: Segment = {
    type: "walking",
    distance,
    duration,
    position: "only",
    steps: route.steps.map(stepFromRouteStep),
    polyline,
    start: originLocation,
    end: destinationLocation,
    destinationName,
  };
  return {
    id: crypto.randomUUID(),
    type: "walking",
    origin: originLocation,
    destination: destinationLocation,
    destinationName: route.destination,
    path: {
      distance,
      duration,
      segments: [segment],
      label: route.label,
      trafficLight: route.trafficLightCount,
      stair: route.stairCount,
      polyline,
    },
    currentIndex,
  };
}
