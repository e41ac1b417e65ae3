import { bearing, haversine, type LatLng, Projection, turn } from "../engine/geometry.ts";
import type { MapEngine } from "../engine/map-engine.ts";
import type { Route } from "../engine/route.ts";
import { WalkingPhone } from "../walk/walking-phone.ts";
import { WalkGuide } from "./walk-guide.ts";
import type { WalkNaviReports } from "./walk-navi-channel.ts";

type Name = keyof WalkNaviReports;
/** `real` is where the walker truly was. */
export type Report = { [N in Name]: { name: N; values: WalkNaviReports[N]; second: number; real: LatLng } }[Name];

export const reportsNamed = <N extends Name>(reports: readonly Report[], name: N) =>
  reports.filter((report): report is Extract<Report, { name: N }> => report.name === name);

/** Somewhere on a street or a footway. */
export function someSpot({ file, network, projection }: MapEngine, random: () => number): LatLng {
  const [west, south, east, north] = file.bounds;
  const spot = network.nearest([west + random() * (east - west), south + random() * (north - south)]);
  return spot ? projection.toLatLng(spot.at) : someSpot({ file, network, projection } as MapEngine, random);
}

type Walk = {
  readonly from: LatLng;
  readonly to: LatLng;
  /** Where the walker is when the guide expects them at `from`. */
  readonly begin?: LatLng;
  /** What befalls the walker in each second. */
  readonly mishap?: (second: number, phone: WalkingPhone) => void;
};

/** Walks as the guide leads, as fast as the clock can be put forward, and gives back what it told. */
export async function walkThrough(
  engine: MapEngine,
  setTime: (milliseconds: number) => void,
  { from, to, begin = from, mishap = () => {} }: Walk,
) {
  const start = Date.now();
  const reports: Report[] = [];
  const phone = new WalkingPhone(begin);
  let second = 0;
  const guide = new WalkGuide((name, values) => {
    reports.push({ name, values, second, real: phone.position } as Report);
  });
  const lead = (at: LatLng) => {
    const route: Route | undefined = engine.routes(at, to, { most: 1, fromHere: true })[0];
    guide.follow(route);
    if (route) phone.walk(route.polyline);
  };
  lead(from);
  let time = 0;
  for (; second < 9000 && !guide.isOver && guide.hasStarted; second++) {
    mishap(second, phone);
    const before = reports.length;
    const fix = await phone.positions.current();
    const begun = performance.now();
    guide.second(fix);
    time += performance.now() - begun;
    if (reports.slice(before).some(({ name }) => name === "onYawDetected")) lead(phone.position);
    setTime(start + (second + 1) * 1000);
  }
  return { reports, seconds: second, milliseconds: time };
}

/** What in these reports would become a wrong word in somebody's ear. */
export function faultsIn(reports: readonly Report[]) {
  const faults = new Set<string>();
  const check = (isTrue: boolean, fault: string) => {
    if (!isTrue) faults.add(fault);
  };
  let route: WalkNaviReports["onCalculateRouteSuccess"] | undefined;
  let place: WalkNaviReports["onNaviLocationUpdate"] | undefined;
  let last: WalkNaviReports["onNaviInfoUpdate"] | undefined;
  let walkedFrom = 0;
  reports.forEach(({ name, values, real }, i) => {
    if (name === "onCalculateRouteSuccess") {
      route = values;
      last = undefined;
      const links = values.steps.flatMap((step) => step.links);
      const gaps = links.slice(1).map((link, l) => lengthOf([links[l]!.coordinates.at(-1)!, link.coordinates[0]!]));
      check(Math.max(0, ...gaps) < 0.01, "links don't join");
      const isOnePiece = links.every(({ formWay, coordinates }, l) => {
        const next = links[l + 1];
        return formWay !== 2 || next?.formWay !== 2 || Math.abs(bendBetween(coordinates, next.coordinates)) >= 45;
      });
      check(isOnePiece, "a street crossed in pieces");
      check(
        values.steps.every(({ action }) => action),
        "a step without an action",
      );
    } else if (name === "onNaviLocationUpdate") place = values;
    else if (name === "onNaviInfoUpdate") {
      check(reports[i - 1]!.name === "onNaviLocationUpdate", "an info without its place");
      const { currentSegmentIndex: step, currentLinkIndex: link } = values;
      check(step === place!.segmentIndex && link === place!.linkIndex, "info and place tell two indexes");
      const rest = restOfWay(route!.steps, place!);
      check(Math.abs(rest.step - values.segmentRemainDistance) < 1.01, "a wrong distance to the step's end");
      check(Math.abs(rest.way - values.routeRemainDistance) < 1.01, "a wrong distance to the way's end");
      // Who walks beside a way leaps at its corners.
      const walked = haversine(reports[walkedFrom]!.real, real);
      if (last) check(values.routeRemainDistance <= last.routeRemainDistance + walked * 2 + 25, "a leap back");
      last = values;
      walkedFrom = i;
    }
  });
  const arrivals = reportsNamed(reports, "onArrivedDestination").length;
  check(arrivals === 1, `${arrivals} arrivals`);
  check(reports.at(-1)?.name === "onArrivedDestination", "the arrival isn't the last report");
  check(last?.iconTypeName === "arrived", "no info of the arrival");
  return [...faults];
}

type Coordinate = { readonly lat: number; readonly lng: number };
function lengthOf(points: readonly Coordinate[]) {
  const at = ({ lat, lng }: Coordinate) => ({ latitude: lat, longitude: lng });
  return points.slice(1).reduce((sum, point, i) => sum + haversine(at(points[i]!), at(point)), 0);
}

function bendBetween(before: readonly Coordinate[], after: readonly Coordinate[]) {
  const projection = new Projection({ latitude: before[0]!.lat, longitude: before[0]!.lng });
  const at = ({ lat, lng }: Coordinate) => projection.toPoint({ latitude: lat, longitude: lng });
  return turn(bearing(at(before.at(-2)!), at(before.at(-1)!)), bearing(at(after[0]!), at(after[1]!)));
}

/** Measured anew, along the links' points. */
function restOfWay(
  steps: WalkNaviReports["onCalculateRouteSuccess"]["steps"],
  place: WalkNaviReports["onNaviLocationUpdate"],
) {
  const { segmentIndex = 0, linkIndex = 0, pointIndex = 0, latitude: lat, longitude: lng } = place;
  const { links } = steps[segmentIndex]!;
  const inLink = lengthOf([{ lat, lng }, ...links[linkIndex]!.coordinates.slice(pointIndex + 1)]);
  const metres = (rest: typeof links) => rest.reduce((sum, { coordinates }) => sum + lengthOf(coordinates), 0);
  const step = inLink + metres(links.slice(linkIndex + 1));
  return { step, way: step + metres(steps.slice(segmentIndex + 1).flatMap((later) => later.links)) };
}
