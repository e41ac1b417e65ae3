import { printedReal } from "../../core/printed-form.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import { formatRouteDistance, formatDurationText } from "../../positioning/spoken-measures.ts";
import type { TransitLineOption, TransitType } from "../guidance/journey/transit-info.ts";

/** The planning preferences, with the number that the cloud service knows each by. */
export const transitStrategies = {
  recommended: { number: 0, label: "推荐" },
  subwayFirst: { number: 7, label: "地铁优先" },
  leastWalk: { number: 3, label: "步行少" },
  leastTransfer: { number: 2, label: "换乘少" },
  fastest: { number: 8, label: "时间短" },
} as const;
export type TransitStrategy = keyof typeof transitStrategies;

export type RouteTransitMode = TransitType;
export type RouteSegmentMode = "walking" | RouteTransitMode;

/** A stop as the cloud service gives it: empty texts and zeros where it says nothing. */
export type StationInfo = {
  readonly id: string;
  readonly name: string;
  readonly lat: number;
  readonly lng: number;
  readonly entranceName?: string | undefined;
};

export type WalkingStep = {
  readonly instruction: string;
  readonly road?: string | undefined;
  readonly distance: number;
  readonly duration: number;
  readonly polyline?: readonly LatLng[] | undefined;
};

export type WalkingSegment = {
  readonly mode: "walking";
  readonly duration: number;
  readonly distance: number;
  /** Where the walk ends, when that is a station's entrance. */
  readonly destinationName?: string | undefined;
  readonly originLat?: number | undefined;
  readonly originLng?: number | undefined;
  readonly destLat?: number | undefined;
  readonly destLng?: number | undefined;
  readonly steps: readonly WalkingStep[];
};

/** Another line that serves the same ride, with its stops from departure to arrival. */
export type BusLineOption = Omit<TransitLineOption, "type" | "stops"> & { readonly stops: readonly StationInfo[] };

/** A ride on one line, of whatever kind. */
export type BusSegment = {
  readonly mode: RouteTransitMode;
  readonly duration: number;
  readonly distance: number;
  readonly lineName: string;
  readonly lineId: string;
  readonly departureStop: StationInfo;
  readonly arrivalStop: StationInfo;
  readonly viaStops: readonly StationInfo[];
  /** The stops passed, as the cloud service counts them. */
  readonly viaCount: number;
  readonly direction: string;
  readonly entranceName?: string | undefined;
  readonly entranceLat?: number | undefined;
  readonly entranceLng?: number | undefined;
  readonly exitName?: string | undefined;
  readonly exitLat?: number | undefined;
  readonly exitLng?: number | undefined;
  readonly startTime?: string | undefined;
  readonly endTime?: string | undefined;
  readonly alternatives: readonly BusLineOption[];
  readonly polyline: readonly LatLng[];
};

export type RouteSegment = WalkingSegment | BusSegment;

/** One planned way by public transport. Whole metres and seconds. */
export type TransitRoute = {
  readonly id: string;
  readonly duration: number;
  readonly distance: number;
  readonly walkingDistance: number;
  /** Hundredths of a yuan. */
  readonly cost: number;
  readonly transferCount: number;
  readonly nightflag: boolean;
  readonly segments: readonly RouteSegment[];
};

/** The same way with other legs. */
export const copyTransitRoute = (
  route: TransitRoute,
  segments: readonly RouteSegment[],
  duration = route.duration,
  walkingDistance = route.walkingDistance,
): TransitRoute => ({ ...route, segments, duration, walkingDistance });

export const printTransitRoute = ({ id, duration, segments }: TransitRoute) =>
  `TransitRoute(id: ${id}, duration: ${formatDurationText(duration)}, segments: ${segments.length})`;
export const printRouteSegment = (segment: RouteSegment) =>
  segment.mode === "walking"
    ? `WalkingSegment(duration: ${formatDurationText(segment.duration)}, distance: ${formatRouteDistance(segment.distance)})`
    : `BusSegment(lineName: ${segment.lineName}, stations: ${segment.viaCount})`;
export const printStation = ({ name, lat, lng }: StationInfo) =>
  `StationInfo(name: ${name}, lat: ${printedReal(lat)}, lng: ${printedReal(lng)})`;
