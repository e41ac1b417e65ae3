import { haversine, type LatLng } from "../../src/platform/map/engine/geometry.ts";
import type { LineStop } from "../../src/platform/map/engine/transit.ts";
import type { Plan, Ride } from "./plan.ts";
import { inOrder, strategies, type StrategyNumber } from "./strategies.ts";
import { isUnderground, type Line, type TownLines, waitFor } from "./town-lines.ts";
import { remembered, type Walk } from "./walks.ts";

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
const muchSlower = 1.25;
/** What a change must spare. */
const spared = { seconds: 180, metres: 100 };

/** How far somebody has got, and by what last step: thousands are compared, and few ever become a plan. */
type Reached = {
  readonly before?: Reached;
  readonly step?: Walk | Ride;
  readonly duration: number;
  readonly walking: number;
  readonly cost: number;
};
/** At which of its stops a line can be boarded, and the lines ridden until then. */
type Boarding = {
  readonly line: Line;
  readonly stops: readonly (Reached | undefined)[];
  readonly ridden: readonly string[];
};

/** The best ways by bus and metro, the strategy's best first. None where one had better walk, or where nothing runs. */
export function planRides(town: TownLines, { from, to, strategy, now, most }: Wish): Plan[] {
  const { lines, walks } = town;
  const weigh = strategies[strategy];
  const onFoot = walks.between(from, to);
  if (onFoot?.distance === 0) return [];

  const farthest = Math.min(farthestWalk, (onFoot?.distance ?? Infinity) * worthIt.walking);
  const walked = (stop: LineStop, end: LatLng, walk: () => Walk | undefined) =>
    haversine(stop, end) < farthest ? walk() : undefined;
  const first = remembered((stop) => walked(stop, from, () => walks.toStop(from, stop)));
  const last = remembered((stop) => walked(stop, to, () => walks.fromStop(stop, to)));
  const costAfter = ({ cost }: Reached, walk: Walk) =>
    cost + walk.duration * weigh.seconds + walk.distance * weigh.metres;
  const after = (before: Reached, walk: Walk): Reached => ({
    before,
    step: walk,
    cost: costAfter(before, walk),
    duration: before.duration + walk.duration,
    walking: before.walking + walk.distance,
  });

  /** Rides a line from wherever it can be boarded, and says how one gets best to each of its stops. */
  const ride = ({ line, stops }: Boarding) => {
    let aboard: { readonly since: Reached; readonly from: number } | undefined;
    return line.stops.map((_, to): Reached | undefined => {
      const costOf = (seconds: number) => aboard!.since.cost + seconds * weigh.seconds;
      const seconds = aboard ? line.arrives[to]! - line.leaves[aboard.from]! : 0;
      const arrived = aboard && {
        before: aboard.since,
        step: { line, from: aboard.from, to },
        cost: costOf(seconds),
        duration: aboard.since.duration + seconds,
        walking: aboard.since.walking,
      };
      const here = stops[to];
      const wait = here && waitFor(line, to, now + here.duration);
      if (here && wait !== undefined) {
        const cost = here.cost + wait * weigh.seconds;
        const isBetter = !aboard || cost < costOf(line.leaves[to]! - line.leaves[aboard.from]!);
        if (isBetter) aboard = { since: { ...here, duration: here.duration + wait, cost }, from: to };
      }
      return arrived;
    });
  };

  /** The lines that one can change to, and how one gets best to each of their stops. */
  const changesFrom = (arrivals: readonly (Reached | undefined)[], { line, ridden }: Boarding): Boarding[] => {
    const next = new Map<Line, (Reached | undefined)[]>();
    arrivals.forEach((arrived, stop) => {
      if (!arrived || arrived.cost > limit) return;
      for (const change of town.changesAt(line.stops[stop]!)) {
        const boards = next.get(change.line) ?? [];
        if (boards.length === 0) next.set(change.line, boards);
        const other = boards[change.stop];
        if (!other || costAfter(arrived, change.walk) < other.cost) boards[change.stop] = after(arrived, change.walk);
      }
    });
    const lines = [...ridden, line.shortName];
    // The other direction of a line is no change.
    return [...next].flatMap(([other, stops]) =>
      lines.includes(other.shortName) ? [] : [{ line: other, stops, ridden: lines }],
    );
  };

  const found: Plan[] = [];
  /** Whoever has spent much more than the best way costs in all need not go on. */
  let limit = Infinity;
  const start: Reached = { duration: 0, walking: 0, cost: 0 };
  let boardings = lines.map((line): Boarding => {
    const stops = line.stops.slice(0, -1).map((stop) => {
      const walk = first(stop);
      return walk && after(start, walk);
    });
    return { line, stops, ridden: [] };
  });
  for (let rides = 1; rides <= mostRides; rides++) {
    const next = new Map<Line, Boarding[]>();
    for (const boarding of boardings) {
      const arrivals = ride(boarding);
      const ends = arrivals.flatMap((arrived, stop) => {
        const walk = arrived && last(boarding.line.stops[stop]!);
        return walk ? [after(arrived, walk)] : [];
      });
      if (ends.length > 0) {
        const best = ends.reduce((least, end) => (end.cost < least.cost ? end : least));
        found.push(planOf(best));
        limit = Math.min(limit, best.cost * 1.5);
      }
      if (rides === mostRides) continue;
      for (const change of changesFrom(arrivals, boarding)) {
        const others = next.get(change.line);
        if (others) others.push(change);
        else next.set(change.line, [change]);
      }
    }
    boardings = [...next.values()].flatMap(bestOf);
  }

  const isWorthIt = (plan: Plan) =>
    !onFoot || (plan.walking < onFoot.distance * worthIt.walking && plan.duration < onFoot.duration * worthIt.duration);
  const useful = found.filter((plan) => isWorthIt(plan) && !plan.rides.some(isRound));
  const sound = useful.filter((plan) => !useful.some((other) => isOutdone(plan, other)));
  return withoutTwins(inOrder(sound, weigh)).slice(0, most);
}

function planOf(end: Reached): Plan {
  const steps: (Walk | Ride)[] = [];
  for (let at: Reached | undefined = end; at?.step; at = at.before) steps.unshift(at.step);
  const { duration, walking } = end;
  return {
    duration,
    walking,
    rides: steps.filter((step) => "line" in step),
    walks: steps.filter((step): step is Walk => !("line" in step)),
  };
}

/** The ways to one line that are worth going on with: a city has hundreds. */
function bestOf(boardings: readonly Boarding[]) {
  const costOf = ({ stops }: Boarding) => Math.min(...stops.flatMap((reached) => reached?.cost ?? []));
  const costs = new Map(boardings.map((boarding) => [boarding, costOf(boarding)]));
  return boardings.toSorted((a, b) => costs.get(a)! - costs.get(b)!).slice(0, 3);
}

const busesOf = ({ rides }: Plan) => rides.filter(({ line }) => !isUnderground(line)).length;

/**
 * Another way is better in all: whoever hears ten ways one after another is spared the pointless ones. No bus outdoes the
 * metro, which some prefer at any price.
 */
const isOutdone = (plan: Plan, other: Plan) => {
  const more = plan.rides.length - other.rides.length;
  if (more < 0 || busesOf(other) > busesOf(plan)) return false;
  if (more === 0) return other.duration * muchSlower < plan.duration && other.walking <= plan.walking;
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
