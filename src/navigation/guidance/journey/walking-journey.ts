import type { RouteInfo } from "../../../positioning/map-sdk/route-info.ts";
import type { RouteStep } from "../../../positioning/map-sdk/route-step.ts";
import { linkFromJson } from "../way/link.ts";
import type { Journey, Segment } from "./journey.ts";
import { stepActionFromText, type Step } from "./step.ts";

/** Fails when a link can't be read. */
export function stepFromRouteStep(step: RouteStep): Step {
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

export function journeyFromRouteInfo(route: RouteInfo, destinationId?: string): Journey {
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
    destinationName: route.destination,
    destinationId,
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
    currentIndex: 0,
    routeIndex: route.routeIndex,
  };
}
