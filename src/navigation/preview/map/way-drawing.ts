import { print } from "../../../core/print.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import type { Segment } from "../../guidance/journey/journey.ts";
import type { StopInfo } from "../../guidance/journey/transit-info.ts";

type Marker = {
  readonly at: LatLng;
  readonly title: string;
  readonly isStation?: boolean;
  readonly isTerminal?: boolean;
};

/** What a map shows of a way. */
export type WayDrawing = {
  readonly line: readonly LatLng[];
  readonly markers: readonly Marker[];
  /** What has to be seen of it at a glance. */
  readonly sight: readonly LatLng[];
};

/** The map ends at the country's borders; 0, 0 is what nobody knows. */
export const isOnMap = ({ latitude, longitude }: LatLng) =>
  latitude >= 3 && latitude <= 54 && longitude >= 73 && longitude <= 136;

const placed = (points: readonly (LatLng | undefined)[]) =>
  points.filter((point): point is LatLng => point !== undefined && isOnMap(point));

export function drawingOfWalk(walk: Segment, startTitle: string, endTitle: string): WayDrawing {
  const { steps, polyline = [], start, end } = walk;
  const walked = placed(steps.flatMap(({ points }) => points));
  const line = [walked, placed(polyline), placed([start, end])].find(({ length }) => length > 0) ?? [];
  const markers = [
    { at: start, title: startTitle },
    { at: end, title: endTitle },
  ].flatMap(({ at, title }) => (at && isOnMap(at) ? [{ at, title }] : []));
  return { line, markers, sight: line };
}

export function drawingOfRide(polyline: readonly LatLng[], stops: readonly StopInfo[]): WayDrawing {
  const stations = stops.filter(({ location }) => isOnMap(location));
  const [road, places] = [placed(polyline), stations.map(({ location }) => location)];
  const isTerminal = (stop: StopInfo) => stop === stops[0] || stop === stops.at(-1);
  const markers = stations.map((stop) => {
    return { at: stop.location, title: stop.name, isStation: true, isTerminal: isTerminal(stop) };
  });
  return { line: road.length > 0 ? road : places, markers, sight: sightOfRide(road, stations) };
}

const log = (line: () => string) => print(() => `TransitSegmentMapScreen: ${line()}`);
const describe = ({ name, location }: StopInfo) => `${name} (${location.latitude}, ${location.longitude})`;

/** Two stops say little of where a line leads between them. */
function sightOfRide(road: readonly LatLng[], stations: readonly StopInfo[]) {
  const [first, last] = [stations[0], stations.at(-1)];
  if (stations.length < 3 && road.length > 0) {
    log(() => "使用 overridePolyline 计算边界");
    return road;
  }
  if (first && last && stations.length >= 3) {
    log(() => `使用站点坐标计算边界，站点数=${stations.length}`);
    log(() => `首站=${describe(first)}`);
    log(() => `末站=${describe(last)}`);
  } else log(() => "回退到站点坐标");
  return stations.map(({ location }) => location);
}

/** Several legs, one after the other: each ride with its stops, and the two ends. */
export function drawingOfLegs(legs: readonly Segment[], startTitle: string, endTitle: string): WayDrawing {
  const drawings = legs.map((leg) => {
    const { transit, polyline = [] } = leg;
    if (!transit) return drawingOfWalk(leg, startTitle, endTitle);
    return drawingOfRide(polyline, [transit.departureStop, ...transit.viaStops, transit.arrivalStop]);
  });
  const line = drawings.flatMap((drawing) => drawing.line);
  const markers = drawings.flatMap((drawing, i) => {
    if (legs[i]!.transit) return drawing.markers;
    // Between two legs there is the stop.
    return drawing.markers.filter(({ title }) => (title === startTitle ? i === 0 : i === legs.length - 1));
  });
  return { line, markers, sight: line };
}

export function centreOf({ sight }: WayDrawing): Partial<LatLng> {
  const mean = (degrees: (point: LatLng) => number) =>
    sight.reduce((sum, point) => sum + degrees(point), 0) / sight.length;
  if (sight.length === 0) return {};
  return { latitude: mean(({ latitude }) => latitude), longitude: mean(({ longitude }) => longitude) };
}
