// Walks many random ways as the map SDK's guide leads, with mishaps, and prints what it told wrongly.
//   tsx scripts/ways/follow-the-guide.ts assets/map/town.json [how many] [seed]
import { readFileSync } from "node:fs";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import {
  faultsIn,
  randomFrom,
  reportsNamed,
  someSpot,
  walkThrough,
} from "../../src/platform/map/guide/walk-for-tests.ts";
import type { WalkingPhone } from "../../src/platform/map/walk/walking-phone.ts";

const [path, many = "300", seed = "77"] = process.argv.slice(2);
const engine = new MapEngine(JSON.parse(readFileSync(path!, "utf8")) as MapFile);
const random = randomFrom(Number(seed));

let now = Date.now();
Date.now = () => now;

const mishaps: Record<string, (second: number, phone: WalkingPhone) => void> = {
  none: () => {},
  "starts 40 m from the way": () => {},
  "strays by 40 m": (second, phone) => second === 60 && phone.stray(40),
  "turns back": (second, phone) => (second === 60 || second === 90) && phone.turnBack(),
  rests: (second, phone) => {
    if (second === 50) phone.stop();
    if (second === 110) phone.goAhead();
  },
  "loses the satellites": (second, phone) => {
    if (second === 40) phone.hasSatellites = false;
    if (second === 70) phone.hasSatellites = true;
  },
  "drifts between high houses": (_, phone) => (phone.drift = 15),
};

const total = { metres: 0, seconds: 0, milliseconds: 0, longest: 0 };
for (const [name, mishap] of Object.entries(mishaps)) {
  const found = new Map<string, string[]>();
  const counts = { walks: 0, offTheWay: 0, warnings: 0 };
  for (let i = 0; i < Number(many); i++) {
    const [from, to] = [someSpot(engine, random), someSpot(engine, random)];
    const [x, y] = engine.projection.toPoint(from);
    const begin = name.startsWith("starts") ? engine.projection.toLatLng([x + 40, y]) : from;
    const walk = { from, to, begin, mishap };
    const { reports, seconds, milliseconds } = await walkThrough(engine, (time) => (now = time), walk);
    if (reportsNamed(reports, "onCalculateRouteSuccess").length === 0) continue;
    counts.walks++;
    counts.offTheWay += reportsNamed(reports, "onYawDetected").length;
    counts.warnings += reportsNamed(reports, "onPlayNaviSound").filter(({ values }) =>
      values.text.includes("手机卫星定位信号"),
    ).length;
    total.seconds += seconds;
    total.milliseconds += milliseconds;
    for (const fault of faultsIn(reports)) {
      const where = `${from.latitude.toFixed(5)},${from.longitude.toFixed(5)} to ${to.latitude.toFixed(5)},${to.longitude.toFixed(5)}`;
      found.set(fault, [...(found.get(fault) ?? []), where]);
    }
  }
  console.log(
    `${name}: ${counts.walks} walks, ${counts.offTheWay} times off the way, ${counts.warnings} warnings of the satellites`,
  );
  for (const [fault, places] of found) console.log(`  ${places.length} × ${fault}, as from ${places[0]}`);
}
console.log(`${total.seconds} seconds, ${((1000 * total.milliseconds) / total.seconds).toFixed(1)} µs each`);
