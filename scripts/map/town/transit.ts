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
  const stops = others.slice(1).flatMap((other, i): Stop[] => {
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

/** Each point of a road's middle, moved to the side on which one drives. */
const driven = (middles: readonly Spot[], aside: number): Spot[] =>
  middles.map(([x, y], i) => {
    const [from, to]: [Spot, Spot] = [middles[i - 1] ?? [x, y], middles[i + 1] ?? [x, y]];
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
    const length = Math.hypot(dx, dy);
    return [x + (dy / length) * aside, y - (dx / length) * aside];
  });

function buildBus(town: TownExtract, { ref, hours, first = [], legs, last = [] }: Route): void {
  const inTown = drive(legs);
  const middles = [...first, ["", inTown[0]!], ["", inTown.at(-1)!], ...last].map(([, at]) => at as Spot);
  const [road, poles] = [driven(middles, 4), driven(middles, 11)];
  const lastFrom = first.length + 2;
  const stops = [
    ...first.map(([name], i): Stop => [name, poles[i]!]),
    ...legs.flatMap(polesOn),
    ...last.map(([name], i): Stop => [name, poles[lastFrom + i]!]),
  ];
  const path = [...road.slice(0, first.length), ...inTown, ...road.slice(lastFrom)];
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
  /** Both directions, each with its own poles. */
  const both = (route: Route): void => {
    buildBus(town, route);
    const [first, last] = [route.last?.toReversed() ?? [], route.first?.toReversed() ?? []];
    buildBus(town, { ...route, first, legs: reverse(route.legs), last });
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

  // Through the middle of the town while everything else sleeps.
  both({
    ref: "夜1路",
    hours: "23:00-05:50",
    legs: [
      { on: wide, from: -end, to: great.at },
      { on: great, from: wide.at, to: goose.at },
      { on: goose, from: great.at, to: end },
    ],
  });
  buildMetro(town);
}

/** Under the two great streets, which the lines follow far out of the town. */
function buildMetro(town: TownExtract): void {
  const [lotus, , wide, , , ferry] = across as [Street, Street, Street, Street, Street, Street];
  const [bamboo, , great, , crane] = along as [Street, Street, Street, Street, Street];
  const metro = (ref: string, under: Street, stations: readonly (readonly [name: string, at: number])[]): void => {
    for (const list of [stations, stations.toReversed()]) {
      const leg = { on: under, from: list[0]![1], to: list.at(-1)![1] };
      const platforms = list.map(([name, at]): Stop => [`${name}站`, beside(leg, at, 2)]);
      const path = platforms.map(([, at]) => at);
      const tags = { route: "subway", opening_hours: "06:30-23:00" };
      buildRoute(town, ref, platforms, path, tags, { railway: "stop" });
    }
  };
  // Where the lines cross, each has its own platforms, a few steps from the other's.
  metro("地铁1号线", great, [
    ["西渡", -4300],
    ["苇塘", -2950],
    ["听荷", lotus.at],
    ["望澜", wide.at - 12],
    ["石渡", ferry.at],
    ["东岭", 2450],
    ["机场北", 3800],
  ]);
  metro("地铁2号线", wide, [
    ["南坞", -3780],
    ["柳堤", -2580],
    ["竹里", bamboo.at],
    ["望澜", great.at + 12],
    ["鹤汀", crane.at],
    ["北溪大学", 2220],
    ["云门", 3420],
  ]);
  buildEntrances(town, "听荷站", lotus, great, "BC");
  buildEntrances(town, "石渡站", ferry, great, "AD");
  buildEntrances(town, "竹里站", wide, bamboo, "AB");
  buildEntrances(town, "鹤汀站", wide, crane, "ABCD");
}

/** Beside the footways at a junction's corners, lettered from the north-west on with the sun. */
function buildEntrances(town: TownExtract, name: string, over: Street, and: Street, letters: string): void {
  town.node([over.at + 1, and.at + 1], { railway: "station", station: "subway", name });
  for (const letter of letters) {
    const [east, north] = [letter === "B" || letter === "C" ? 1 : -1, letter < "C" ? 1 : -1];
    const at: Spot = [over.at + east * (kerb(over) + 20), and.at + north * (kerb(and) + 2)];
    town.node(at, { railway: "subway_entrance", name: `${name}${letter}口`, ref: letter });
  }
}
