// Invents a district of two by two kilometres, in the form of an OpenStreetMap extract. Every name in it is made up.
//   npx tsx scripts/map/invent-town.ts town.osm [seed] [--careless]
//   npm run map -- town.osm assets/map/town.json --city 望澜市 --citycode 0000 --district 溪桥区 --township 溪桥街道
import { writeFileSync } from "node:fs";
import { buildBlocks } from "./town/blocks.ts";
import { buildClimbs } from "./town/climbs.ts";
import { buildStreets } from "./town/streets.ts";
import { TownExtract } from "./town/town-extract.ts";
import { buildTransit } from "./town/transit.ts";

const isCareless = process.argv.includes("--careless");
const [output = "town.osm", seed = "2026"] = process.argv.slice(2).filter((word) => word !== "--careless");
const town = new TownExtract(Number(seed), isCareless);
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
if (isCareless) {
  town.path([
    [300, 300],
    [340, 320],
    [380, 300],
  ]);
  town.node([-380, -250], { shop: "convenience", name: "雲渡便利店①" });
}
writeFileSync(output, town.text(1160));
