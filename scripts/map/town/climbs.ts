import { across, along, kerb } from "./streets.ts";
import { type Spot, spot, type TownExtract } from "./town-extract.ts";

const [great, wide] = [along[2]!, across[2]!];
const raised = { bridge: "yes", layer: "1" };
const sunk = { tunnel: "yes", layer: "-1" };

/** Bridges, the underpass and the metro station: built before the blocks, whose footways meet them. */
export function buildClimbs(town: TownExtract): void {
  buildFootbridges(town);
  buildStation(town);
}

function buildFootbridges(town: TownExtract): void {
  // Over the great street, its stairs along the footways.
  const [x, low, high] = [-430, great.at - kerb(great), great.at + kerb(great)];
  for (const [y, top] of [[low, low - 2] as const, [high, high + 2] as const]) {
    town.way([spot(x - 18, y), spot(x, top)], { highway: "steps", ...raised });
  }
  town.way([spot(x, low - 2), spot(x, great.at + 0.4), spot(x, high + 2)], {
    highway: "footway",
    name: "溪桥大道人行天桥",
    ...raised,
  });
  // Over the other one, between two houses' fronts: a lift at each end and no stairs.
  const ends = [spot(wide.at - kerb(wide), 60), spot(wide.at + kerb(wide), 60)] as const;
  for (const end of ends) town.node(end, { highway: "elevator" });
  town.way([ends[0], spot(wide.at + 0.4, 60), ends[1]], { highway: "footway", name: "望澜大道无障碍天桥", ...raised });
}

/** The station lies under the two great streets' junction; its four entrances are an underpass too. */
function buildStation(town: TownExtract): void {
  const name = "望澜站";
  const [dx, dy] = [kerb(wide), kerb(great)];
  town.node([wide.at + 1, great.at + 1], { railway: "station", station: "subway", name });
  for (const letter of "ABCD") {
    const [sx, sy] = [letter === "A" || letter === "D" ? -1 : 1, letter < "C" ? 1 : -1];
    // A and C open along the one street, B and D along the other, away from the junction.
    const beside = (away: number, inward: number): Spot =>
      sx !== sy
        ? [wide.at + sx * (dx + away), great.at + sy * (dy + inward)]
        : [wide.at + sx * (dx + inward), great.at + sy * (dy + away)];
    const [mouth, bottom] = [beside(22, 4), beside(4, 4)];
    town.node(mouth, { railway: "subway_entrance", name: `${name}${letter}口`, ref: letter });
    town.path([beside(27, 0), mouth]);
    town.way([mouth, bottom], { highway: "steps", ...sunk, ...(letter === "B" ? { conveying: "yes" } : {}) });
    town.way([bottom, spot(wide.at + 0.5, great.at + 0.5)], { highway: "footway", ...sunk });
  }
}
