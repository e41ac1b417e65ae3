// Leads many walkers with the real guidance, compares what they are told with the ways' shape, and prints the worst places.
//   tsx scripts/ways/walk-with-the-engine.ts assets/map/town.json [how many walks] [how many places] [--hear number of a walk]
// WALKER=pocket leads only the walkers with that in their name.
import { readFileSync } from "node:fs";
import type { GuidanceCommand } from "../../src/navigation/guidance/commands/guidance-command.ts";
import { LedWalk } from "../../src/navigation/guidance/engine/led-walk-for-tests.ts";
import { describeWayCommand } from "../../src/navigation/guidance/sentences/way-sentences.ts";
import { parseSdkSteps } from "../../src/navigation/guidance/way/sdk-steps.ts";
import { WayLine } from "../../src/navigation/guidance/way/way-line.ts";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import { randomFrom, someSpot } from "../../src/platform/map/guide/walk-for-tests.ts";
import { WayShape } from "./way-shape.ts";

const words = process.argv.slice(2);
const heard = words.includes("--hear") ? Number(words.splice(words.indexOf("--hear"), 2)[1]) : undefined;
const [path, many = "300", most = "3"] = words;
const map = new MapEngine(JSON.parse(readFileSync(path!, "utf8")) as MapFile);

let now = 1e12;
Date.now = () => now;
performance.now = () => now - 1e12;

/** Positions that waver slowly: a new error every 25 s. */
function wavering(metres: number, random: () => number) {
  const error = () => ({ east: (random() * 2 - 1) * metres * 1.7, north: (random() * 2 - 1) * metres * 1.7 });
  let [from, to] = [error(), error()];
  return (second: number) => {
    if (second % 25 === 0) [from, to] = [to, error()];
    const share = (second % 25) / 25;
    return {
      east: from.east + (to.east - from.east) * share,
      north: from.north + (to.north - from.north) * share,
      accuracy: Math.max(5, metres * 1.7),
    };
  };
}

type Walker = {
  readonly name: string;
  readonly off?: number;
  readonly begin?: (walk: LedWalk) => void;
  /** Each second. `corner` is the first clear bend on the way, in metres from its start. */
  readonly happens?: (walk: LedWalk, corner: number, memory: { at?: number }) => void;
  /** Answers what was wrong at the corner. */
  readonly judge?: (walk: LedWalk, corner: number, side: number, memory: { at?: number }) => string | undefined;
  readonly isObedient?: boolean;
};

const textOf = ({ type, soundText, ...rest }: GuidanceCommand) => soundText ?? describeWayCommand({ type, ...rest });
const sideWords = (angle: number) => (Math.abs(angle) > 160 ? /[左右]/ : angle < 0 ? /左/ : /右/);
const isSaid = ({ type }: GuidanceCommand) => type !== "stateUpdated" && type !== "stepChanged";

const walkers: readonly Walker[] = [
  { name: "positions exact", isObedient: true },
  { name: "3 m off", off: 3, isObedient: true },
  { name: "8 m off", off: 8, isObedient: true },
  { name: "phone in a pocket", off: 3, isObedient: true, begin: (walk) => (walk.phoneTurned = 100) },
  { name: "no compass", off: 3, isObedient: true, begin: (walk) => (walk.phoneTurned = undefined) },
  {
    name: "straight on at a turn",
    off: 3,
    happens: (walk, corner, memory) => {
      if (walk.routes.length > 1) return;
      if (memory.at !== undefined) {
        // By chance they have come back onto the way further on, and are told how it goes on.
        if (walk.metres >= walk.path.length) walk.goBackToWay();
        return;
      }
      if (walk.metres < corner - 3) return;
      memory.at = walk.second;
      const [before, at] = [walk.path.pointAt(corner - 12), walk.path.pointAt(corner - 2)];
      const on = {
        latitude: at.latitude + (at.latitude - before.latitude) * 30,
        longitude: at.longitude + (at.longitude - before.longitude) * 30,
      };
      walk.path = new WayLine([walk.real, on]);
      walk.metres = 0;
    },
    judge: ({ told }, _corner, _side, { at }) => {
      if (at === undefined) return undefined;
      const after = told.filter(({ second, command }) => second > at && second < at + 60 && isSaid(command));
      const noticed = after.find(({ command: { type } }) => type === "headingDeviation" || type === "offRoute");
      return noticed ? undefined : "nobody notices that they went straight on";
    },
  },
  ...[-5, 5].map((beyond): Walker => ({
    name: `back by 40 m, ${beyond < 0 ? "before" : "after"} a turn, and again`,
    off: 3,
    happens: (walk, corner, memory) => {
      if (memory.at === undefined && walk.metres >= corner + beyond && walk.routes.length === 1) {
        memory.at = walk.second;
        walk.speed = -1.2;
      } else if (memory.at !== undefined && walk.speed < 0 && walk.second >= memory.at + 34) walk.speed = 1.2;
    },
    judge: ({ told }, corner, side, { at }) => {
      if (at === undefined) return undefined;
      const again = told.filter(({ second }) => second > at + 34 && second < at + 34 + 50);
      const told2 = again.filter(({ command }) => sideWords(side).test(textOf(command)));
      if (!told2.some(({ command }) => /^(现在|进入)/.test(textOf(command)))) return "the turn isn't told again at it";
      return told2.some(({ command }) => textOf(command).startsWith("前方")) ? undefined : "not told again before it";
    },
  })),
  {
    name: "a minute's rest before a turn",
    off: 3,
    happens: (walk, corner, memory) => {
      if (memory.at === undefined && walk.metres >= corner - 8) [memory.at, walk.speed] = [walk.second, 0];
      if (memory.at !== undefined && walk.second === memory.at + 60) walk.speed = 1.2;
    },
    judge: ({ told }, _corner, _side, { at }) => {
      if (at === undefined) return undefined;
      const said = told.filter(({ second, command }) => second > at + 3 && second < at + 60 && isSaid(command));
      return said.length > 3 ? `${said.length} sentences while they stand` : undefined;
    },
  },
  {
    name: "100 m without satellites",
    off: 3,
    happens: (walk, corner, memory) => {
      if (memory.at === undefined && walk.metres >= corner - 45) [memory.at, walk.hasSatellites] = [walk.second, false];
      if (memory.at !== undefined && walk.second === memory.at + 83) walk.hasSatellites = true;
    },
    judge: ({ told }, _corner, _side, { at }) => {
      if (at === undefined) return undefined;
      if (!told.some(({ command }) => command.soundText?.includes("卫星"))) return "no word about the satellites";
      const after = told.filter(({ second, command }) => second >= at + 83 && second < at + 110 && isSaid(command));
      return after.length === 0 ? "silence once they are back" : undefined;
    },
  },
];

const only = process.env["WALKER"];
for (const walker of walkers.filter(({ name }) => !only || name.includes(only))) {
  const random = randomFrom(20_260);
  const places: string[] = [];
  const total = { walks: 0, metres: 0, seconds: 0, sentences: 0, alerts: 0, astray: 0, oneArrival: 0, left: 0 };
  const turns = { bends: 0, at: 0, before: 0, now: 0, falseNow: 0, tried: 0, failed: 0 };
  for (let number = 0; total.walks < Number(many); number++) {
    const wave = walker.off ? wavering(walker.off, randomFrom(number + 7)) : undefined;
    const walk = new LedWalk(map, someSpot(map, random), someSpot(map, random), {
      passSecond: () => (now += 1000),
      ...(wave && { error: wave }),
    });
    if (!(await walk.begin())) continue;
    const shape = new WayShape(parseSdkSteps(walk.routes[0]!.steps));
    if (shape.length < 150) {
      await walk.engine.stopNavigation();
      continue;
    }
    total.walks++;
    const corner = shape.bends(65).find(({ at }) => at > 80 && at < shape.length - 80);
    walker.begin?.(walk);
    const memory = {};
    await walk.pass(9000, () => corner && walker.happens?.(walk, corner.at, memory));
    await walk.engine.stopNavigation();
    const told = walk.told.map(({ command, ...rest }) => ({ ...rest, command, text: textOf(command) }));
    if (number === heard) {
      console.log(`${walker.name}, corner at ${corner?.at} m`);
      for (const { second, metres, command, text } of told) {
        if (isSaid(command)) {
          console.log(
            `  ${second} s, ${Math.round(metres)} m: ${text} ${command.dir ?? command.dev?.toFixed(0) ?? ""}`,
          );
        }
      }
    }
    const note = (why: string, at: number) => {
      const { latitude, longitude } = shape.pointAt(at);
      places.push(`walk ${number} after ${Math.round(at)} m (${latitude.toFixed(6)}, ${longitude.toFixed(6)}): ${why}`);
    };
    const count = (type: GuidanceCommand["type"]) => told.filter(({ command }) => command.type === type).length;
    total.metres += shape.length;
    total.seconds += walk.second;
    total.sentences += told.filter(({ command }) => isSaid(command)).length;
    total.alerts += count("headingDeviation");
    total.astray += count("offRoute");
    if (count("journeyArrived") === 1 && walk.events.join() === "Navigation.Started,Navigation.Arrived")
      total.oneArrival++;
    else note(`${count("journeyArrived")} arrivals, ${walk.events.join()}`, shape.length);
    total.left += walk.timers;
    if (corner && walker.judge) {
      turns.tried++;
      const fault = walker.judge(walk, corner.at, corner.angle, memory);
      if (fault) turns.failed++;
      if (fault) note(fault, corner.at);
    }
    if (!walker.isObedient || walk.routes.length > 1) continue;
    for (const { at, angle } of shape.bends(65)) {
      const near = told.filter(({ text }) => sideWords(angle).test(text));
      turns.bends++;
      if (near.some((word) => /^(现在|进入)/.test(word.text) && Math.abs(word.metres - at) < 35)) turns.at++;
      else note(`nothing is said at a bend of ${Math.round(angle)}°`, at);
      if (near.some((word) => word.text.startsWith("前方") && word.metres < at && word.metres > at - 60))
        turns.before++;
      else note(`nothing is said before a bend of ${Math.round(angle)}°`, at);
    }
    for (const { metres: at, text } of told) {
      const side = /^现在向(左|右)转弯/.exec(text)?.[1];
      if (!side || at < 24 || at > shape.length - 24) continue;
      turns.now++;
      const sign = side === "左" ? -1 : 1;
      if ([-15, -10, -5, 0, 5, 10, 15].some((off) => shape.turnAt(at + off) * sign >= 30)) continue;
      turns.falseNow++;
      note(`"${text}" where the way bends by ${Math.round(shape.turnAt(at))}°`, at);
    }
  }
  const share = (part: number, whole: number) => `${part} of ${whole} (${((100 * part) / whole).toFixed(1)} %)`;
  const every = (times: number) => (times === 0 ? "never" : `every ${Math.round(total.metres / times)} m`);
  const { bends, at, before, falseNow } = turns;
  const lines = [
    `${walker.name}: ${total.walks} walks, ${Math.round(total.metres / 1000)} km; one arrival: ${share(total.oneArrival, total.walks)}`,
    `a sentence ${every(total.sentences)}, "方向偏…" ${every(total.alerts)}, "您已偏离路线" ${every(total.astray)}`,
    bends > 0 &&
      `bends told at them: ${share(at, bends)}, before: ${share(before, bends)}; false: ${share(falseNow, turns.now)}`,
    turns.tried > 0 && `failed: ${share(turns.failed, turns.tried)}`,
    total.left > 0 && `timers left running: ${total.left}`,
  ];
  console.log(lines.filter(Boolean).join("\n  "));
  for (const place of places.slice(0, Number(most))) console.log(`    ${place}`);
}
// Services of the app wait a moment before they switch their sensors off.
process.exit(0);
