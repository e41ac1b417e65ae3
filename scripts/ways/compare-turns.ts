// Compares the turns that the guidance would tell of with the shape of the ways, and prints the worst places.
//   tsx scripts/ways/compare-turns.ts assets/map/town.json [how many places]
// The map is one made by `npm run map`; a list of walking routes as the map SDK delivers them will do, too.
import { analyzeLinks } from "../../src/navigation/guidance/way/analyze-links.ts";
import type { SubLink } from "../../src/navigation/guidance/way/sub-link.ts";
import { isTurn, sideOf } from "../../src/navigation/guidance/way/turn-direction.ts";
import { normalizeAngle } from "../../src/positioning/distance-and-bearing.ts";
import type { LatLng } from "../../src/positioning/map-sdk/lat-lng.ts";
import { readWays, WayShape } from "./way-shape.ts";

type Told = { at: number; side: number; kind: "turn" | "fork" | "curve"; length: number; isSharp?: boolean };
type Place = { why: string; way: number; at: number; angle: number; where: LatLng };

const [path, many = "10"] = process.argv.slice(2);
const ways = readWays(path!);

function toldOf(piece: SubLink): Told[] {
  const end = piece.distFromStart + piece.pathLen;
  const told: Told[] = [];
  if (piece.category === "curve") {
    told.push({ at: piece.distFromStart, side: sideOf(piece.direction), kind: "curve", length: piece.pathLen });
  }
  if (isTurn(piece.boundary)) {
    const kind = piece.boundary.startsWith("slight") ? "fork" : "turn";
    told.push({ at: end, side: sideOf(piece.boundary), kind, length: 0, isSharp: piece.boundary.startsWith("sharp") });
  }
  return told;
}

const total = {
  metres: 0,
  bends: 0,
  silent: 0,
  turns: 0,
  falseTurns: 0,
  curves: 0,
  opposite: 0,
  twice: 0,
  forks: 0,
  forksTold: 0,
  ms: 0,
};
const places: Place[] = [];

ways.forEach((steps, number) => {
  const begun = performance.now();
  const { subLinks } = analyzeLinks(steps);
  total.ms += performance.now() - begun;
  const shape = new WayShape(steps);
  const told = subLinks.flatMap(toldOf);
  const note = (why: string, at: number, angle: number) =>
    places.push({ why, way: number, at, angle, where: shape.pointAt(at) });

  total.metres += shape.length;
  for (const { at, angle } of shape.bends(65)) {
    total.bends++;
    // Who turns right round may do so to either side.
    const isTold = told.some(
      (word) =>
        (word.side === Math.sign(angle) || word.isSharp || Math.abs(angle) > 160) &&
        word.at > at - 30 - word.length &&
        word.at < at + 30,
    );
    if (isTold) continue;
    total.silent++;
    note("a bend without a word", at, angle);
  }
  // The map ends a step where the way leaves the one it was on, also by a small bend.
  for (const step of steps.keys()) {
    const end = subLinks.findLast((piece) => piece.step === step);
    if (!end || end.distToEnd < 24) continue;
    const at = end.distFromStart + end.pathLen;
    const angle = shape.turnAt(at);
    if (at < 24 || Math.abs(angle) < 25 || Math.abs(angle) >= 60) continue;
    if (sideOf(steps[step]!.action) !== Math.sign(angle)) continue;
    total.forks++;
    if (told.some((word) => word.side === Math.sign(angle) && Math.abs(word.at - at) < 10)) total.forksTold++;
    else note("a fork without a word", at, angle);
  }
  told.forEach(({ at, side, kind }, i) => {
    if (kind === "curve") total.curves++;
    if (kind !== "turn") return;
    total.turns++;
    const isTrue =
      at < 24 || at > shape.length - 24 || [-10, -5, 0, 5, 10].some((off) => shape.turnAt(at + off) * side >= 30);
    if (!isTrue) {
      total.falseTurns++;
      note("a turn where the way has none", at, shape.turnAt(at));
    }
    const next = told[i + 1];
    if (next?.kind === "turn" && next.at - at < 20 && next.side === side) {
      const change = normalizeAngle(
        shape.heading(next.at + 2, next.at + 10) - shape.heading(Math.max(0, at - 10), Math.max(0, at - 2)),
      );
      if (Math.abs(change) < 100 && change * side > 0) {
        total.twice++;
        note("one turn told twice", at, change);
      }
    }
    if (next?.kind === "turn" && next.at - at < 8 && next.side === -side) {
      total.opposite++;
      note("left and right at once", at, shape.turnAt(at));
    }
  });
});

console.log(
  `${ways.length} ways, ${Math.round(total.metres / 1000)} km, ${(total.ms / ways.length).toFixed(2)} ms a way`,
);
console.log(`bends of 65° or more: ${total.bends}, without a word: ${total.silent}`);
console.log(`turns: ${total.turns}, where the way has none: ${total.falseTurns}`);
console.log(
  `left and right within 8 m: ${total.opposite}; one turn told twice: ${total.twice}; curves: ${total.curves}`,
);
console.log(`forks: ${total.forks}, told: ${total.forksTold}`);
for (const { why, way, at, angle, where } of places.slice(0, Number(many))) {
  const place = `${where.latitude.toFixed(6)}, ${where.longitude.toFixed(6)}`;
  console.log(`way ${way} after ${Math.round(at)} m (${place}): ${why}, it bends by ${Math.round(angle)}°`);
}
