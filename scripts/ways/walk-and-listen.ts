// Walks along many ways, hears what the guidance tells, compares it with the ways' shape, and prints the worst places.
//   tsx scripts/ways/walk-and-listen.ts assets/map/town.json [how many places] [metres that positions are off] [--hear number of a way]
import type { GuidanceCommand } from "../../src/navigation/guidance/commands/guidance-command.ts";
import { describeWayCommand } from "../../src/navigation/guidance/sentences/way-sentences.ts";
import { HeadingCheck } from "../../src/navigation/guidance/walk/heading-check.ts";
import { ProgressReminders } from "../../src/navigation/guidance/walk/progress-reminders.ts";
import { WayEvents } from "../../src/navigation/guidance/walk/way-events.ts";
import { analyzeLinks } from "../../src/navigation/guidance/way/analyze-links.ts";
import { distanceTo } from "../../src/positioning/distance-and-bearing.ts";
import type { LatLng } from "../../src/positioning/map-sdk/lat-lng.ts";
import { readWays, WayShape } from "./way-shape.ts";

type Heard = { at: number; text: string };

const words = process.argv.slice(2);
const heard = words.includes("--hear") ? Number(words.splice(words.indexOf("--hear"), 2)[1]) : undefined;
const [path, many = "10", off = "0"] = words;
const ways = readWays(path!);

let seed = 20_260;
const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;

/** Where positions that waver slowly, a new error every 25 s, put a walker on the way. */
function wavering(shape: WayShape, metres: number) {
  let [from, to] = [
    { east: 0, north: 0 },
    { east: 0, north: 0 },
  ];
  return (second: number, along: number) => {
    if (metres === 0) return { along, aside: 0 };
    const error = () => ({ east: (random() * 2 - 1) * metres * 1.7, north: (random() * 2 - 1) * metres * 1.7 });
    if (second % 25 === 0) [from, to] = [to, error()];
    const share = (second % 25) / 25;
    const here = shape.pointAt(along);
    const seen: LatLng = {
      latitude: here.latitude + (from.north + (to.north - from.north) * share) / 111_195,
      longitude: here.longitude + (from.east + (to.east - from.east) * share) / 102_700,
    };
    let [best, least] = [along, Infinity];
    for (let there = Math.max(0, along - 30); there <= Math.min(shape.length, along + 30); there += 1) {
      const away = distanceTo(seen, shape.pointAt(there));
      if (away < least) [best, least] = [there, away];
    }
    return { along: best, aside: least };
  };
}

const total = { metres: 0, bends: 0, at: 0, before: 0, now: 0, falseNow: 0, sentences: 0, alerts: 0 };
const places: string[] = [];

ways.forEach((steps, number) => {
  const shape = new WayShape(steps);
  const way = analyzeLinks(steps);
  const told: Heard[] = [];
  let [along, time] = [0, 0];
  const emit = (command: GuidanceCommand) => void told.push({ at: along, text: describeWayCommand(command) });
  const events = new WayEvents(emit, () => time);
  const reminders = new ProgressReminders(events, emit, () => {});
  events.interval = reminders.interval = 20;
  events.follow(way);
  // Who walks along the way faces along it: each alert is false.
  const compass = new HeadingCheck(
    ({ type }) => {
      if (type === "headingDeviation") total.alerts++;
    },
    () => time,
  );
  const stepEnds = way.subLinksByStep.map((pieces) => shape.length - (pieces.at(-1)?.distToEnd ?? 0));
  const positionAt = wavering(shape, Number(off));
  for (let second = 0; along < shape.length; second++, along += 1.2, time += 1000) {
    const { along: seen, aside } = positionAt(second, along);
    const step = Math.max(
      0,
      stepEnds.findIndex((end) => end > seen),
    );
    const routeRemain = Math.floor(shape.length - seen);
    events.moveTo({ step, routeRemain, segmentRemain: Math.floor(stepEnds[step]! - seen) });
    reminders.moveTo(routeRemain);
    if (along > 2 && along < shape.length - 2) {
      const place = { line: way.line, along: seen, aside, accuracy: Number(off) * 1.7 };
      compass.turnTo(shape.heading(along - 1, along + 1), place);
    }
  }
  if (number === heard) for (const { at, text } of told) console.log(`${Math.round(at)} m: ${text}`);

  const note = (why: string, at: number) => {
    const { latitude, longitude } = shape.pointAt(at);
    places.push(`way ${number} after ${Math.round(at)} m (${latitude.toFixed(6)}, ${longitude.toFixed(6)}): ${why}`);
  };
  total.metres += shape.length;
  total.sentences += told.length;
  for (const { at, angle } of shape.bends(65)) {
    const side = Math.abs(angle) > 160 ? /[左右]/ : angle < 0 ? /左/ : /右/;
    const near = told.filter(({ text }) => side.test(text));
    total.bends++;
    // At a corner after a crossing the words come before the street.
    if (near.some((word) => /^(现在|进入)/.test(word.text) && Math.abs(word.at - at) < 35)) total.at++;
    else note(`nothing is said at a bend of ${Math.round(angle)}°`, at);
    if (near.some((word) => word.text.startsWith("前方") && word.at < at && word.at > at - 60)) total.before++;
  }
  for (const { at, text } of told) {
    const side = /^现在向(左|右)转弯/.exec(text)?.[1];
    if (!side || at < 24 || at > shape.length - 24) continue;
    total.now++;
    const sign = side === "左" ? -1 : 1;
    const isTrue = [-15, -10, -5, 0, 5, 10, 15].some((near) => shape.turnAt(at + near) * sign >= 30);
    if (isTrue) continue;
    total.falseNow++;
    note(`"${text}" where the way bends by ${Math.round(shape.turnAt(at))}°`, at);
  }
});

const share = (part: number, whole: number) => `${part} of ${whole} (${((100 * part) / whole).toFixed(1)} %)`;
console.log(
  `${ways.length} ways, ${Math.round(total.metres / 1000)} km, a sentence every ${Math.round(total.metres / total.sentences)} m`,
);
console.log(
  `bends of 65° or more told at them: ${share(total.at, total.bends)}, before: ${share(total.before, total.bends)}`,
);
console.log(`"现在向…转弯" without a turn: ${share(total.falseNow, total.now)}`);
console.log(`"方向偏…" for somebody who walks rightly: ${total.alerts}`);
for (const place of places.slice(0, Number(many))) console.log(place);
