import { distanceTo } from "../../../positioning/distance-and-bearing.ts";
import type { Journey, Segment } from "../journey/journey.ts";

/** In metres: the stops of two lines that are further apart are two places to walk to. */
const samePole = 5;

/** A ride on another of its lines. What that line doesn't tell is as the ride's own line has it. */
export function rideOn(ride: Segment, lineIndex: number): Segment {
  const { transit } = ride;
  const line = transit?.alternatives?.[lineIndex];
  if (!transit || !line) return ride;
  // The first line is the one that was planned: what stands in the ride may be that of another choice.
  const own = transit.alternatives![0]!;
  const stops = [line.stops, own.stops].find(({ length }) => length > 1);
  const { name: lineName, type, terminalName } = line;
  return {
    ...ride,
    polyline: [line.polyline, own.polyline].find(({ length }) => length > 1) ?? ride.polyline,
    distance: [line.distance, own.distance].find((metres) => metres >= 1) ?? ride.distance,
    duration: [line.duration, own.duration].find((seconds) => seconds >= 1) ?? ride.duration,
    transit: {
      ...transit,
      type,
      lineName,
      terminalName,
      ...(stops && { departureStop: stops[0]!, viaStops: stops.slice(1, -1), arrivalStop: stops.at(-1)! }),
      startTime: line.startTime ?? own.startTime,
      endTime: line.endTime ?? own.endTime,
    },
  };
}

/** The journey with another line for one of its rides: the walks before and after lead to and from that line's stops. */
export function journeyWithLine(journey: Journey, rideIndex: number, lineIndex: number): Journey {
  const { segments } = journey.path;
  const old = segments[rideIndex];
  const ride = old && rideOn(old, lineIndex);
  if (!ride?.transit || !old?.transit || ride === old) return journey;
  const [before, after] = [old.transit, ride.transit];
  const moved = (stop: "departureStop" | "arrivalStop") =>
    distanceTo(before[stop].location, after[stop].location) > samePole ? after[stop].location : undefined;
  const [boarding, alighting] = [moved("departureStop"), moved("arrivalStop")];
  const changed = segments.map((segment, i): Segment => {
    if (i === rideIndex) return ride;
    if (segment.type !== "walking") return segment;
    if (boarding && i === rideIndex - 1) return { ...segment, end: boarding, steps: [], polyline: undefined };
    if (alighting && i === rideIndex + 1) return { ...segment, start: alighting, steps: [], polyline: undefined };
    return segment;
  });
  const { path } = journey;
  const distance = path.distance + ride.distance - old.distance;
  const duration = path.duration + ride.duration - old.duration;
  return { ...journey, path: { ...path, distance, duration, segments: changed } };
}
