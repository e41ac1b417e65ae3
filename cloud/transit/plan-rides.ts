import { haversine, type LatLng } from "../../src/platform/map/engine/geometry.ts";
import type { LineStop } from "../../src/platform/map/engine/transit.ts";
import type { Plan, Ride } from "./plan.ts";
import { inOrder, strategies, type StrategyNumber } from "./strategies.ts";
import { type Line, type TownLines, waitFor } from "./town-lines.ts";
import type { Walk } from "./walks.ts";

export type Wish = {
  readonly from: LatLng;
  readonly to: LatLng;
  readonly strategy: StrategyNumber;
  /** Seconds since midnight. */
  readonly now: number;
  readonly most: number;
};

/** So far somebody walks to the first stop, and from the last one. */
const farthestWalk = 1500;
const mostRides = 3;
/** Whoever rides wants to spare steps, and takes up to so much longer for it than on foot. */
const worthIt = { walking: 0.75, duration: 1.75 };
/** What a change must spare. */
const spared = { seconds: 180, metres: 100 };

/** How far somebody has got: at a stop, before boarding or after leaving. */
type Reached = Plan & { readonly cost: number };

/** The best ways by bus and metro, the strategy's best first. None where one had better walk, or where nothing runs. */
export function planRides(town: TownLines, { from, to, strategy, now, most }: Wish): Plan[] {
  const { lines, walks } = town;
  const weigh = strategies[strategy];
  const onFoot = walks.between(from, to);
  if (onFoot?.distance === 0) return [];

  const walked = (stop: LineStop, end: LatLng, walk: () => Walk | undefined) =>
    haversine(stop, end) < farthestWalk ? walk() : undefined;
  const first = remembered((stop) => walked(stop, from, () => walks.toStop(from, stop)));
  const last = remembered((stop) => walked(stop, to, () => walks.fromStop(stop, to)));
  const after = (before: Reached, walk: Walk): Reached => ({
    rides: before.rides,
    walks: [...before.walks, walk],
    duration: before.duration + walk.duration,
    walking: before.walking + walk.distance,
    cost: before.cost + walk.duration * weigh.seconds + walk.distance * weigh.metres,
  });

  /** Rides a line from wherever it can be boarded, and says how one gets best to each of its stops. */
  const ride = (line: Line, boarded: readonly (Reached | undefined)[]) => {
    let aboard: { readonly since: Reached; readonly from: number } | undefined;
    return line.stops.map((_, stop): Reached | undefined => {
      const arrived = aboard && carried(line, aboard.since, aboard.from, stop, weigh.seconds);
      const here = boarded[stop];
      const wait = here && waitFor(line, stop, now + here.duration);
      if (here && wait !== undefined) {
        const since = { ...here, duration: here.duration + wait, cost: here.cost + wait * weigh.seconds };
        const stay = arrived && arrived.cost + (line.leaves[stop]! - line.arrives[stop]!) * weigh.seconds;
        if (stay === undefined || since.cost < stay) aboard = { since, from: stop };
      }
      return arrived;
    });
  };

  const found: Reached[] = [];
  const goOn = (line: Line, boarded: readonly (Reached | undefined)[]) => {
    const arrivals = ride(line, boarded);
    const ends = arrivals.flatMap((arrived, stop) => {
      const walk = arrived && last(line.stops[stop]!);
      return walk ? [after(arrived, walk)] : [];
    });
    if (ends.length > 0) found.push(ends.reduce(cheaper));

    const next = new Map<Line, (Reached | undefined)[]>();
    arrivals.forEach((arrived, stop) => {
      if (!arrived || arrived.rides.length === mostRides) return;
      for (const change of town.changesAt(line.stops[stop]!)) {
        if (arrived.rides.some((ridden) => isSameLine(ridden.line, change.line))) continue;
        const boards = next.get(change.line) ?? [];
        next.set(change.line, boards);
        const there = after(arrived, change.walk);
        const other = boards[change.stop];
        boards[change.stop] = other ? cheaper(other, there) : there;
      }
    });
    for (const [other, boards] of next) goOn(other, boards);
  };
  const start: Reached = { rides: [], walks: [], duration: 0, walking: 0, cost: 0 };
  for (const line of lines) {
    const boards = line.stops.slice(0, -1).map((stop) => {
      const walk = first(stop);
      return walk && after(start, walk);
    });
    if (boards.some(Boolean)) goOn(line, boards);
  }

  const isWorthIt = (plan: Plan) =>
    !onFoot || (plan.walking < onFoot.distance * worthIt.walking && plan.duration < onFoot.duration * worthIt.duration);
  const useful = found.filter((plan) => isWorthIt(plan) && !plan.rides.some(isRound));
  const sound = useful.filter((plan) => !useful.some((other) => isDetour(plan, other)));
  return withoutTwins(inOrder(sound, weigh)).slice(0, most);
}

const carried = (line: Line, since: Reached, from: number, to: number, weight: number): Reached => {
  const seconds = line.arrives[to]! - line.leaves[from]!;
  return {
    ...since,
    rides: [...since.rides, { line, from, to }],
    duration: since.duration + seconds,
    cost: since.cost + seconds * weight,
  };
};

const cheaper = (one: Reached, other: Reached) => (other.cost < one.cost ? other : one);

const plainName = ({ name }: Line) => name.replace(/\(.*$/, "");
/** The other direction of a line is no change. */
const isSameLine = (one: Line, other: Line) => plainName(one) === plainName(other);

/** More changes that spare neither much time nor many steps. */
const isDetour = (plan: Plan, other: Plan) => {
  const more = plan.rides.length - other.rides.length;
  if (more <= 0) return false;
  return other.duration < plan.duration + more * spared.seconds && other.walking < plan.walking + more * spared.metres;
};
/** Only to the other side of the street. */
const isRound = ({ line, from, to }: Ride) => line.stops[from]!.name === line.stops[to]!.name;

/** Several lines that ride between the same stops are one way with a choice of lines. */
function withoutTwins(plans: readonly Plan[]): Plan[] {
  const known = new Set<string>();
  return plans.filter(({ rides }) => {
    const key = rides.map(({ line, from, to }) => `${line.stops[from]!.id} ${line.stops[to]!.id}`).join();
    return !known.has(key) && known.add(key);
  });
}

function remembered(find: (stop: LineStop) => Walk | undefined) {
  const known = new Map<string, Walk | undefined>();
  return (stop: LineStop) => {
    if (!known.has(stop.id)) known.set(stop.id, find(stop));
    return known.get(stop.id);
  };
}
