// Invents a district of two by two kilometres, in the form of an OpenStreetMap extract: invent-town.ts town.osm [seed]
// Every name in it is made up.
import { writeFileSync } from "node:fs";
import { buildBlocks } from "./town/blocks.ts";
import { buildClimbs } from "./town/climbs.ts";
import { buildStreets } from "./town/streets.ts";
import { TownExtract } from "./town/town-extract.ts";
import { buildTransit } from "./town/transit.ts";

const [output = "town.osm", seed = "2026"] = process.argv.slice(2);
const town = new TownExtract(Number(seed));
buildStreets(town);
buildClimbs(town);
buildBlocks(town);
buildTransit(town);
for (const [x, y, tags] of [
  [-600, 250, { amenity: "police", name: "望澜派出所" }],
  [160, -520, { amenity: "library", name: "溪桥区图书馆" }],
  [560, 250, { amenity: "townhall", name: "溪桥街道办事处" }],
  [-560, -555, { amenity: "toilets", name: "晚枫街公共厕所" }],
] as const) {
  town.node([x, y], tags);
}
writeFileSync(output, town.text(1160));
