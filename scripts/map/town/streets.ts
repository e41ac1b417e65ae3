import { line, type Spot, spot, type TownExtract } from "./town-extract.ts";

const widths = { primary: 22, secondary: 16, tertiary: 11 };
/** `at` is where a street runs: so far east, or north if it runs `flat`, from west to east. */
export type Street = { name: string; at: number; kind: keyof typeof widths; flat: boolean };

const streets = (table: string, flat: boolean): Street[] =>
  table.split(", ").map((row) => {
    const [name, at, kind] = row.split(" ") as [string, string, Street["kind"]];
    return { name, at: Number(at), kind, flat };
  });
export const across = streets(
  "听荷路 -960 tertiary, 松月路 -620 secondary, 望澜大道 -250 primary, 白榆路 140 tertiary, 雁归路 530 secondary, 石渡路 950 tertiary",
  false,
);
export const along = streets(
  "竹里街 -950 tertiary, 晚枫街 -580 tertiary, 溪桥大道 -180 primary, 兰舟街 220 secondary, 鹤汀街 590 tertiary, 桂影街 950 secondary",
  true,
);
/** From a street's middle to the middle of its footway. */
export const kerb = ({ kind }: Street): number => widths[kind] / 2 + 3.5;

/** Numbers grow from west to east and from south to north, the odd ones on the north and the west side. */
export function houseNumber({ at, flat }: Street, [x, y]: Spot): string {
  const isOdd = flat ? y > at : x < at;
  return `${2 * Math.round(((flat ? x : y) + 1000) / 11) + (isOdd ? 1 : 2)}号`;
}

export function buildStreets(town: TownExtract): void {
  for (const [these, others] of [
    [across, along],
    [along, across],
  ] as const) {
    for (const { name, at, kind, flat } of these) {
      const stops = others.flatMap((other) => [other.at - kerb(other), other.at, other.at + kerb(other)]);
      const spots = stops.flatMap((stop, i) => {
        const place = (value: number): Spot => (flat ? [value, at] : [at, value]);
        return i === 0 ? [place(stop)] : line(place(stops[i - 1]!), place(stop)).slice(1);
      });
      town.way(spots, { highway: kind, name, lanes: String(Math.round(widths[kind] / 3.6)) });
    }
  }
  for (const i of across.keys()) for (const j of along.keys()) buildJunction(town, i, j);
  buildStream(town);
}

function buildJunction(town: TownExtract, i: number, j: number): void {
  const [vertical, horizontal] = [across[i]!, along[j]!];
  const [x, y] = [vertical.at, horizontal.at];
  const [dx, dy] = [kerb(vertical), kerb(horizontal)];
  const isLit = vertical.kind !== "tertiary" || horizontal.kind === "primary";
  if (isLit) town.node([x, y], { highway: "traffic_signals" });
  const cross = (from: Spot, middle: Spot, to: Spot, over: Street): void => {
    town.node(middle, { highway: "crossing", crossing: isLit ? "traffic_signals" : "uncontrolled" });
    const stripes = { highway: "footway", footway: "crossing" };
    if (town.isCareless) {
      const luck = town.random();
      // Many crossings aren't mapped at all, and some in five pieces with a jog.
      if (luck < 0.35) return;
      if (luck < 0.6) return crossInPieces(town, from, to);
    }
    if (over.kind !== "primary") return void town.way([from, middle, to], stripes);
    // Over the great streets one walks in two halves, with a few steps aside on the island between them.
    const aside = i > 3 ? 3 : 0;
    const island = (share: number, off: number): Spot => [
      middle[0] + (to[0] - from[0]) * share + (over.flat ? off : 0),
      middle[1] + (to[1] - from[1]) * share + (over.flat ? 0 : off),
    ];
    const [here, there] = [island(-0.06, 0), island(0.06, aside)];
    town.way([from, here], stripes);
    town.way([here, there], { highway: "footway" });
    town.way([there, to], stripes);
  };
  // The great streets' junction is crossed by the station's underpass, the great street beside it by a footbridge.
  const [isUnder, isOver] = [i === 2 && j === 2, i === 1 && j === 2];
  for (const side of [-1, 1]) {
    const [inX, inY] = [(i > 0 || side > 0) && (i < 5 || side < 0), (j > 0 || side > 0) && (j < 5 || side < 0)];
    if (inY && i > 0 && i < 5 && !isUnder) {
      cross([x - dx, y + side * dy], [x, y + side * dy], [x + dx, y + side * dy], vertical);
    }
    if (inX && j > 0 && j < 5 && !isUnder && !isOver) {
      cross([x + side * dx, y - dy], [x + side * dx, y], [x + side * dx, y + dy], horizontal);
    }
  }
}

function crossInPieces(town: TownExtract, from: Spot, to: Spot): void {
  const jog = 9;
  const length = Math.hypot(to[0] - from[0], to[1] - from[1]);
  const [ahead, aside] = [(to[0] - from[0]) / length, (to[1] - from[1]) / length];
  const at = (share: number, off: number): Spot => [
    from[0] + (to[0] - from[0]) * share - aside * off,
    from[1] + (to[1] - from[1]) * share + ahead * off,
  ];
  const spots = [from, at(0.3, 0), at(0.45, jog / 2), at(0.55, jog), at(0.8, jog), to];
  for (const [i, end] of spots.slice(1).entries()) {
    town.way([spots[i]!, end], { highway: "footway", ...(i === 2 ? {} : { footway: "crossing" }) });
  }
}

/** A stream along the west side, with a path on its bank and stairs down to it. */
function buildStream(town: TownExtract): void {
  const bank = (x: number, sway: number): Spot[] =>
    Array.from({ length: 49 }, (_, i) => [x + sway * Math.sin(i / 5) + 6 * Math.sin(i / 2), -1060 + i * 45]);
  town.area([...bank(-1150, 22), ...bank(-1062, 14).reverse()], { natural: "water", name: "澜溪" });
  const green = { leisure: "garden", name: "澜溪滨水绿道" };
  town.area([...bank(-1062, 14), [-970, 1100], [-970, -1060]], green);
  town.way(bank(-1036, 14).slice(2, -3), { highway: "footway", name: "澜溪滨水步道" });
  for (const { at } of along) {
    const nearest = bank(-1036, 14).reduce((best, next) =>
      Math.abs(next[1] - at) < Math.abs(best[1] - at) ? next : best,
    );
    const top = spot(nearest[0] + 22, nearest[1]);
    town.way([nearest, top], { highway: "steps" });
    // A ramp leaves the path at a slight angle, a little further south.
    const below = bank(-1036, 14).findLast((spot) => spot[1] < nearest[1] - 1)!;
    if (at > -900) town.path([below, [below[0] + 9, below[1] + 22], top]);
    town.way([top, [across[0]!.at, at]], { highway: "footway" });
  }
}
