// Walks between many pairs of places and compares what is said with what the mapped way really does.
//   tsx measure.ts map.json [routes] [--worst]
import { readFileSync } from "node:fs";
import {
  bearing,
  distance,
  distancesAlong,
  nearestOnLine,
  type Point,
  pointAt,
  Projection,
  turn,
} from "../../src/platform/map/engine/geometry.ts";
import { heardOn } from "./heard.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import { Network, type Part } from "../../src/platform/map/engine/network.ts";
import type { Route, RouteLink } from "../../src/platform/map/engine/route.ts";
import { forksOf } from "../../src/platform/map/engine/ways/forks.ts";
import { buildRoute } from "../../src/platform/map/engine/ways/route-builder.ts";
import { rules } from "../../src/platform/map/engine/route-rules.ts";
import { streetsMet } from "../../src/platform/map/engine/ways/street-crossings.ts";

const [path = "shenzhen.json", number = "300"] = process.argv.slice(2);
for (const rule of process.argv.filter((word) => word.includes("="))) {
  const [name, value] = rule.split("=") as [keyof typeof rules, string];
  rules[name] = Number(value);
}
const file = JSON.parse(readFileSync(path, "utf8")) as MapFile;
const cpu = (): number => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};
const loading = cpu();
const network = new Network(file);
const loaded = cpu() - loading;
const projection = new Projection(file.origin);
let seed = Number(process.env["SEED"] ?? 20_260);
const random = (): number => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
const [west, south, east, north] = file.bounds;
const somewhere = (): Point => [west + random() * (east - west), south + random() * (north - south)];

/** Heading change of a line at one place: twenty metres after against twenty metres before, the corner left out. */
function change(points: readonly Point[], along: readonly number[], at: number): number {
  const heading = (from: number, to: number): number =>
    bearing(pointAt(points, along, from), pointAt(points, along, to));
  return turn(heading(at - 24, at - 4), heading(at + 4, at + 24));
}

const turnActions = /^(左转|右转|向[左右]|掉头)/;
const total = {
  routes: 0,
  metres: 0,
  namedMetres: 0,
  links: 0,
  tiny: 0,
  naive: 0,
  naiveFalse: 0,
  naiveMissed: 0,
  steps: 0,
  turns: 0,
  falseTurns: 0,
  corners: 0,
  missed: 0,
  sidesteps: 0,
  forks: 0,
  forksTold: 0,
  named: 0,
  heardTurns: 0,
  heardFalse: 0,
  heardMissed: 0,
  crossed: 0,
  heardCrossings: 0,
  crossingsMissed: 0,
  crossingsFalse: 0,
};
const gaps: number[] = [];
const times: number[] = [];
const worst: { bad: number; route: Route; raw: Point[]; seed: number }[] = [];

for (let i = 0; i < Number(number); i++) {
  const before = seed;
  const [from, to] = [network.nearest(somewhere()), network.nearest(somewhere())];
  if (!from || !to || distance(from.at, to.at) < 150) continue;
  const begun = cpu();
  const parts = network.find(from, to);
  if (!parts) continue;
  const route = buildRoute(network, projection, parts);
  times.push(cpu() - begun);
  const raw = joinedPoints(parts);
  const along = distancesAlong(raw);
  const length = along.at(-1)!;
  const links = route.steps.flatMap((step) => step.links);
  total.tiny += links.filter((link) => link.length < 2).length;
  total.links += links.length;
  const end = (link: RouteLink, at: number): string =>
    Object.values(link.coordinates.at(at)!)
      .map((value) => value.toFixed(9))
      .join();
  if (links.some((link, l) => l > 0 && end(links[l - 1]!, -1) !== end(link, 0))) console.log("links don't join");
  total.routes++;
  total.metres += length;

  // Where each step ends on the mapped way.
  let last = 0;
  const ends = route.steps.map((step) => {
    const found = nearestOnLine(projection.toPoint(step.polyline.at(-1)!), raw, along, {
      from: last,
      to: last + step.distance * 1.3 + 60,
    }).along;
    return (last = found);
  });
  const nearby = (at: number, angle: number, least = 30): boolean =>
    [-10, -5, 0, 5, 10].some((off) => {
      const real = change(raw, along, at + off);
      return Math.abs(real) >= least && Math.sign(real) === Math.sign(angle);
    });
  const forks = forksOf(network, parts, raw, along);
  total.forks += forks.length;
  total.forksTold += forks.filter(({ at }) => ends.some((end) => Math.abs(end - at) < 15)).length;
  const naive = naiveSteps(parts);
  total.naive += naive.length;
  total.naiveFalse += naive.filter(({ at, angle }) => !nearby(at, angle)).length;
  let bad = 0;
  route.steps.forEach((step, s) => {
    total.steps++;
    total.namedMetres += step.links.reduce((sum, link) => sum + (link.roadName ? link.length : 0), 0);
    if (step.road !== "无名道路") total.named++;
    gaps.push(step.distance);
    if (!turnActions.test(step.action)) return;
    total.turns++;
    const angle = step.action.includes("左") ? -1 : step.action === "掉头" ? change(raw, along, ends[s]!) : 1;
    // A slight turn at a fork is a true one, too.
    const atFork = forks.some((fork) => Math.abs(fork.at - ends[s]!) < 15);
    if (nearby(ends[s]!, angle, atFork ? 12 : 30)) return;
    total.falseTurns++;
    bad++;
  });
  const heard = heardOn(route);
  const heardAt = heard.map(({ at }) => nearestOnLine(projection.toPoint(at), raw, along).along);
  heard.forEach(({ kind, angle }, h) => {
    if (kind === "crossing") return;
    total.heardTurns++;
    if (kind === "turn" && !nearby(heardAt[h]!, angle)) total.heardFalse++;
  });

  // The true corners: where the heading changes most, over 60 degrees.
  for (let at = 20; at < length - 20; at += 2) {
    const here = Math.abs(change(raw, along, at));
    if (here < 60) continue;
    let peak = at;
    for (let next = at; next < Math.min(length - 20, at + 30) && Math.abs(change(raw, along, next)) >= 60; next += 2) {
      if (Math.abs(change(raw, along, next)) > Math.abs(change(raw, along, peak))) peak = next;
      at = next;
    }
    total.corners++;
    if (!ends.some((end) => Math.abs(end - peak) < 25)) {
      const heading = (from: number, to: number): number =>
        bearing(pointAt(raw, along, peak + from), pointAt(raw, along, peak + to));
      if (Math.abs(turn(heading(-70, -25), heading(25, 70))) < 35) total.sidesteps++;
      else total.missed++;
      bad++;
    }
    if (!naive.some(({ at: end }) => Math.abs(end - peak) < 25)) total.naiveMissed++;
    if (!heardAt.some((end, h) => heard[h]!.kind !== "crossing" && Math.abs(end - peak) < 30)) total.heardMissed++;
  }

  const crossed = streetsCrossed(parts, true);
  const met = [...streetsCrossed(parts, false), ...mappedCrossings(parts)];
  const crossings = heardAt.filter((_, h) => heard[h]!.kind === "crossing");
  total.crossed += crossed.length;
  total.heardCrossings += crossings.length;
  total.crossingsMissed += crossed.filter((at) => !crossings.some((end) => Math.abs(end - at) < 35)).length;
  total.crossingsFalse += crossings.filter((end) => !met.some((at) => Math.abs(end - at) < 35)).length;
  worst.push({ bad, route, raw, seed: before });
}

function joinedPoints(parts: readonly Part[]): Point[] {
  return parts.flatMap((part, i) => (i === 0 ? part.points : part.points.slice(1)));
}

/** Every street on the ground that goes on at both sides of the way; streets within 25 m are one. */
function streetsCrossed(parts: readonly Part[], certain: boolean): number[] {
  const raw = joinedPoints(parts);
  let walked = 0;
  const sections = parts.map(({ line, points }) => ({
    from: walked,
    to: (walked += distancesAlong(points).at(-1)!),
    what: line,
  }));
  return streetsMet(network, raw, distancesAlong(raw), sections)
    .filter(({ left, right }) => !certain || (left && right))
    .map(({ at }) => at)
    .sort((a, b) => a - b)
    .filter((at, i, all) => i === 0 || at - all[i - 1]! > 25);
}

function mappedCrossings(parts: readonly Part[]): number[] {
  let walked = 0;
  return parts.flatMap(({ line, points }) => {
    walked += distancesAlong(points).at(-1)!;
    return line.kind === "crossing" ? [walked] : [];
  });
}

/** What comes out when every place where one mapped line ends and the next turns off becomes a step. */
function naiveSteps(parts: readonly Part[]): { at: number; angle: number }[] {
  let walked = 0;
  return parts.slice(0, -1).flatMap((part, i) => {
    walked += distancesAlong(part.points).at(-1)!;
    const next = parts[i + 1]!.points;
    const angle = turn(bearing(part.points.at(-2)!, part.points.at(-1)!), bearing(next[0]!, next[1]!));
    return Math.abs(angle) >= 45 ? [{ at: walked, angle }] : [];
  });
}

const middle = (list: number[], share = 0.5): number =>
  list.toSorted((a, b) => a - b)[Math.floor(list.length * share)]!;
const percent = (part: number, whole: number): string => `${part} of ${whole} (${((100 * part) / whole).toFixed(1)} %)`;
console.log(`${total.routes} routes, ${Math.round(total.metres / 1000)} km, map ready in ${Math.round(loaded)} ms`);
console.log(
  `route in ${middle(times).toFixed(1)} ms, 95 % under ${middle(times, 0.95).toFixed(1)}, worst ${Math.max(...times).toFixed(0)}`,
);
console.log(
  `plain steps at every mapped bend: false ${percent(total.naiveFalse, total.naive)}, missed ${percent(total.naiveMissed, total.corners)}`,
);
console.log(`false turns    ${percent(total.falseTurns, total.turns)}`);
console.log(
  `missed corners ${percent(total.missed, total.corners)}, steps aside taken as straight on ${total.sidesteps}`,
);
console.log(`forks told     ${percent(total.forksTold, total.forks)}`);
console.log(
  `steps          ${total.steps}, median ${middle(gaps)} m, mean ${Math.round(total.metres / total.steps)} m, under 20 m ${percent(gaps.filter((gap) => gap < 20).length, gaps.length)}`,
);
console.log(`links          ${total.links}, under 2 m ${total.tiny}`);
console.log(
  `with a street  ${percent(total.named, total.steps)}, of the metres ${Math.round((100 * total.namedMetres) / total.metres)} %`,
);
console.log(
  `heard by the guidance: turns ${total.heardTurns}, false ${total.heardFalse}, corners not heard ${total.heardMissed}`,
);
console.log(
  `crossings heard ${total.heardCrossings}, crossed ${total.crossed}, missed ${total.crossingsMissed}, false ${total.crossingsFalse}`,
);
if (process.argv.includes("--worst")) {
  for (const { bad, route, seed: from } of worst.toSorted((a, b) => b.bad - a.bad).slice(0, 8)) {
    console.log(from, bad, route.steps.map((step) => step.instruction).join(" / "));
  }
}
