import { across, along, kerb, type Street } from "./streets.ts";
import { line, type Spot, type Tags, type TownExtract } from "./town-extract.ts";

type Stop = [name: string, at: Spot];
/** A stretch along one street, eastwards or northwards if it ends further on than it starts. */
type Leg = { on: Street; from: number; to: number };

/** Beside a street's middle, on the side where one drives in that direction. */
function beside({ on, from, to }: Leg, at: number, aside: number): Spot {
  const side = to > from === on.flat ? -aside : aside;
  return on.flat ? [at, on.at + side] : [on.at + side, at];
}

/** A pole in each block, on the line's own side of the street. */
function polesOn(leg: Leg): Stop[] {
  const { on, from, to } = leg;
  const others = on.flat ? across : along;
  const ahead = Math.sign(to - from);
  const stops = others.slice(1).flatMap((other, i): (Stop & { along?: number })[] => {
    const at = (others[i]!.at + other.at) / 2 + 60 * ahead;
    if ((at - from) * ahead < 0 || (to - at) * ahead < 0) return [];
    return [[`${on.name.slice(0, 2)}${other.name}口`, beside(leg, at, kerb(on) - 1.8)]];
  });
  return ahead > 0 ? stops : stops.reverse();
}

function drive(legs: readonly Leg[]): Spot[] {
  return legs.flatMap((leg) => line(beside(leg, leg.from, 4), beside(leg, leg.to, 4)));
}

type Route = { ref: string; hours: string; first?: Stop[]; legs: readonly Leg[]; last?: Stop[] };

function buildBus(town: TownExtract, { ref, hours, first = [], legs, last = [] }: Route): void {
  const stops = [...first, ...legs.flatMap(polesOn), ...last];
  const path = [...first.map(([, at]) => at), ...drive(legs), ...last.map(([, at]) => at)];
  buildRoute(town, ref, stops, path, { route: "bus", opening_hours: hours }, { highway: "bus_stop" });
}

function buildRoute(town: TownExtract, ref: string, stops: Stop[], path: Spot[], tags: Tags, stopTags: Tags): void {
  const members = stops.map(([name, at]) => {
    return { type: "node", ref: town.node(at, { ...stopTags, name }), role: "platform" } as const;
  });
  const driven = { type: "way", ref: town.way(path, {}), role: "" } as const;
  const name = `${ref}(${stops[0]![0]}--${stops.at(-1)![0]})`;
  town.relation([...members, driven], { type: "route", ref, name, ...tags });
}

const far = (name: string, x: number, y: number): Stop => [name, [x, y]];
const reverse = (legs: readonly Leg[]): Leg[] => legs.map(({ on, from, to }) => ({ on, from: to, to: from })).reverse();

/** Bus and metro lines, most of them far longer than the town: out of it one rides only. */
export function buildTransit(town: TownExtract): void {
  const [, , wide, , goose, ferry] = across as [Street, Street, Street, Street, Street, Street];
  const [, , great, boat, crane] = along as [Street, Street, Street, Street, Street];
  const end = 1000;
  /** Both directions, each with its own poles; the places out of town move to the other side of their road. */
  const both = (route: Route): void => {
    buildBus(town, route);
    const back = (stops: Stop[] = []): Stop[] =>
      stops.map(([name, [x, y]]): Stop => [name, [x + 14, y + 14]]).reverse();
    buildBus(town, { ...route, first: back(route.last), legs: reverse(route.legs), last: back(route.first) });
  };
  both({
    ref: "12路",
    hours: "06:00-22:30",
    first: [far("西渡客运站", -2600, -230), far("苇塘村", -1700, -200)],
    legs: [{ on: great, from: -end, to: end }],
    last: [far("东岭植物园", 2700, -150)],
  });
  both({
    ref: "27路",
    hours: "06:20-21:40",
    first: [far("南坞", -240, -2300)],
    legs: [{ on: wide, from: -end, to: end }],
    last: [far("北溪大学", -200, 1900)],
  });
  both({
    ref: "305路",
    hours: "05:50-23:00",
    first: [far("青石码头", -2000, 260)],
    legs: [
      { on: boat, from: -end, to: goose.at },
      { on: goose, from: boat.at, to: crane.at },
      { on: crane, from: goose.at, to: end },
    ],
    last: [far("临湖码头", 1900, 640)],
  });
  // Turns at the end of its street and comes back on the other side.
  const out: Leg = { on: boat, from: across[0]!.at, to: ferry.at };
  buildBus(town, { ref: "9路环线", hours: "07:00-20:00", legs: [out, ...reverse([out])] });

  const metro = (ref: string, names: string, step: Spot): void => {
    const stops = names
      .split(" ")
      .map((name, i) => far(name, wide.at + 1 + (i - 3) * step[0], great.at + 1 + (i - 3) * step[1]));
    for (const [direction, list] of [stops, stops.toReversed()].entries()) {
      const platforms = list.map(([name, [x, y]]): Stop => [name, [x + 2 + direction * 1.3, y - 2 - direction * 1.3]]);
      const hours = { route: "subway", opening_hours: "06:30-23:00" };
      buildRoute(
        town,
        ref,
        platforms,
        platforms.map(([, at]) => at),
        hours,
        { railway: "stop" },
      );
    }
  };
  metro("地铁1号线", "西渡站 苇塘站 听荷站 望澜站 石渡站 东岭站 机场北站", [1350, 40]);
  metro("地铁2号线", "南坞站 柳堤站 竹里站 望澜站 鹤汀站 北溪大学站 云门站", [-60, 1200]);
}
