import { bearing, distance, type Point, pointAt, turn } from "../geometry.ts";
import type { Network, Part } from "../network.ts";
import { rules } from "../route-rules.ts";
import type { Vertex } from "./straighten.ts";

const reach = 12;
const [near, far] = [15, 40];
/** From here on a bend is a corner, whatever else meets there. */
const sharp = 60;

/** Junctions where the way bends and another branch goes on straighter: who isn't told takes that one. */
export function forksOf(
  network: Network,
  parts: readonly Part[],
  points: readonly Point[],
  along: readonly number[],
): { at: number; angle: number }[] {
  let walked = 0;
  return parts.slice(0, -1).flatMap((part, i) => {
    for (let p = 1; p < part.points.length; p++) walked += distance(part.points[p - 1]!, part.points[p]!);
    if (walked < reach || along.at(-1)! - walked < reach) return [];
    const here = part.points.at(-1)!;
    const heading = (from: number, to: number): number =>
      bearing(pointAt(points, along, walked + from), pointAt(points, along, walked + to));
    const come = heading(-reach, 0);
    const angle = turn(come, heading(0, reach));
    // A way that is only drawn a little to the side goes on as before.
    const stays = turn(heading(-far, -near), heading(near, far)) * Math.sign(angle);
    if (Math.abs(angle) < rules.fork || Math.abs(angle) > sharp || stays < rules.fork / 2) return [];
    const isStraighter = (branch: number): boolean => Math.abs(turn(come, branch)) < Math.abs(angle) - rules.straighter;
    const others = network.branchesAt(here, [part.line, parts[i + 1]!.line]);
    return others.some(isStraighter) ? [{ at: walked, angle }] : [];
  });
}

/** The turns of the straightened way by the metres where they lie: its sharp corners, and its bends at forks. */
export function turnsOf(way: readonly Vertex[], forks: readonly { at: number; angle: number }[]): Map<number, number> {
  const turns = new Map<number, number>();
  const bends = way.slice(1, -1).map(({ at, along }, i) => {
    return { along, angle: turn(bearing(way[i]!.at, at), bearing(at, way[i + 2]!.at)) };
  });
  bends.forEach(({ along, angle }, i) => {
    const forksHere = forks.some((fork) => Math.abs(fork.at - along) < reach && fork.angle * angle > 0);
    const isHalf = [bends[i - 1], bends[i + 1]].some(
      (other) =>
        other && Math.abs(other.along - along) < rules.halvesApart && other.angle * Math.sign(angle) >= rules.halfTurn,
    );
    const least = forksHere ? rules.fork - 3 : isHalf ? rules.halfTurn : rules.turn;
    if (Math.abs(angle) >= least) turns.set(along, angle);
  });
  return turns;
}
