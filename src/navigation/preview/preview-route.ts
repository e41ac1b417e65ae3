import { pageRoute } from "../../core/page-route.ts";
import type { RouteInfo } from "../../positioning/map-sdk/route-info.ts";
import type { Journey, Segment } from "../guidance/journey/journey.ts";
import type { Ride } from "./ride/ride-lines.ts";

export type PreviewedWalk = {
  readonly route: RouteInfo;
  /** Along that route. */
  readonly journey: Journey;
};
export const routePreviewRoute = pageRoute<PreviewedWalk>("/route-preview");

export type PreviewedTrip = {
  /** By bus and metro. */
  readonly journey: Journey;
  readonly startName: string;
};
export const routeDetailRoute = pageRoute<PreviewedTrip>("/route-detail");

export type RideLine = {
  readonly ride: Ride;
  /** Among the ride's lines. */
  readonly selectedLine: number;
};
/** Closes with the line that is chosen by then. */
export const lineStopsRoute = pageRoute<RideLine, number>("/line-stops");

export type ShownSegment = {
  readonly segment: Segment;
  /** A walk at the journey's very start. */
  readonly startsAtOrigin: boolean;
  readonly originTitle?: string | undefined;
  /** Where any other walk starts. */
  readonly fromName: string;
};
export const segmentMapRoute = pageRoute<ShownSegment>("/segment-map");
