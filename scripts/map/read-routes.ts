// Reads routes between places drawn at random as the app shows them: tsx read-routes.ts town.json [seed] [how many]
import { readFileSync } from "node:fs";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import type { RouteStep } from "../../src/platform/map/engine/route.ts";
import { randomFrom } from "../../src/platform/numbers/test-random.ts";

const [path = "town.json", start = "3", many = "5"] = process.argv.slice(2);
const engine = new MapEngine(JSON.parse(readFileSync(path, "utf8")) as MapFile);
const turns = /左转|右转|向左|向右|掉头/;
const facilities = /阶梯|扶梯|电梯|天桥|地下通道|人行横道|过马路|过桥|广场|斜坡|公园|通道|建筑/;

function sentence({ orientation, road, distance, action }: RouteStep, next?: RouteStep): string {
  const walk = `向${orientation}${road === "无名道路" ? "" : `沿${road}`}直行${distance}米后，`;
  if (!next || action === "到达目的地") return `${walk}到达目的地`;
  if (facilities.test(action)) return `${walk}${action}，向${next.orientation}直行`;
  if (!turns.test(action)) return `${walk}!! ${action}`;
  return `${walk}${action}${action.endsWith("前方") ? "直行" : ""}${next.road === "无名道路" ? "" : `进入${next.road}`}`;
}

const random = randomFrom(Number(start));
const [west, south, east, north] = engine.file.bounds;
for (let i = 0; i < Number(many); i++) {
  const [from, to] = [0, 1].map(() =>
    engine.projection.toLatLng([west + random() * (east - west), south + random() * (north - south)]),
  );
  for (const route of engine.routes(from!, to!, { most: 1 })) {
    const { distance, trafficLightCount: lights, crosswalkCount: crossings, flyoverCount: bridges } = route;
    console.log(`\n${distance} m, ${lights} lights, ${crossings} crossings, ${bridges} bridges`);
    route.steps.forEach((step, s) => console.log(`  ${sentence(step, route.steps[s + 1])}`));
  }
}
