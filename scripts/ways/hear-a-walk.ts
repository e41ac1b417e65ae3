// Leads one walker with the real guidance and the app's real voice, faster than time passes, and prints what they hear: when
// it begins and ends, and the metres that they have walked by then.
//   tsx scripts/ways/hear-a-walk.ts assets/map/town.json [number of a walk] [what happens on it]
import { readFileSync } from "node:fs";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import { VirtualTime } from "./virtual-time.ts";

const time = new VirtualTime();
const { EarWalk } = await import("./ear-walk.ts");
const { MapEngine } = await import("../../src/platform/map/engine/map-engine.ts");
const { randomFrom, someSpot } = await import("../../src/platform/map/guide/walk-for-tests.ts");
const { mishaps } = await import("./mishaps.ts");

const { judge } = await import("./judge-ear-walk.ts");

const [path, number = "0", ...what] = process.argv.slice(2);
const map = new MapEngine(JSON.parse(readFileSync(path!, "utf8")) as MapFile);
const [first, last] = number.split("-").map(Number);
for (const name of what.length > 0 ? what : ["nothing"]) {
  const random = randomFrom(20_260);
  for (let walks = 0; walks <= (last ?? first!);) {
    const [from, to] = [someSpot(map, random), someSpot(map, random)];
    const [route] = map.routes(from, to, { most: 1, fromHere: true });
    if (!route || route.distance < 200 || route.distance > 900 || walks++ < first!) continue;
    console.log(`== ${name}, walk ${walks - 1}, ${route.distance} m`);
    const walk = new EarWalk(map, from, to, time, { enablePoiBroadcast: name === "places" });
    await walk.hear(mishaps[name]);
    for (const line of last === undefined ? walk.lines : judge(walk)) console.log(line);
  }
}
process.exit(0);
