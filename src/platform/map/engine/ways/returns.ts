import { distance, distancesAlong, pointAt, turn } from "../geometry.ts";
import type { Network, Part } from "../network.ts";
import { rules } from "../route-rules.ts";
import { headingOf, isCrossing, isPlain } from "./along-street.ts";

/**
 * Over a crossing and back again nobody goes: they stand at its kerb already. Nor does anybody walk along their pavement and back:
 * a way that leads round the end of an island, drawn beside both roadways, would have them do so.
 */
export function withoutReturns(network: Network, parts: readonly Part[]): Part[] {
  /** One that no map has: it was drawn beside a street. */
  const isPavement = ({ line }: Part): boolean => line.kind === "footway" && !network.lines.includes(line);
  const done: Part[] = [];
  for (const part of parts) {
    const last = done.pop();
    if (!last) done.push(part);
    else if (isCrossing(last) && isCrossing(part)) {
      if (distance(last.points[0]!, part.points.at(-1)!) >= 0.1) done.push(last, part);
    } else if (isPlain(last) && isPlain(part) && (isPavement(last) || isPavement(part))) {
      done.push(...withoutReturn(last, part));
    } else done.push(last, part);
  }
  return done;
}

/** Two parts of a way: the first until where the second comes back beside it, and the second from there on. */
function withoutReturn(there: Part, back: Part): Part[] {
  const came = there.points.toReversed();
  const isReturn = Math.abs(turn(headingOf(came), headingOf(back.points))) < 25;
  if (!isReturn) return [there, back];
  const cameAlong = distancesAlong(came);
  const backAlong = distancesAlong(back.points);
  const apart = Math.max(rules.wobble, (there.line.width + back.line.width) / 2);
  const isBeside = (metres: number): boolean =>
    distance(pointAt(came, cameAlong, metres), pointAt(back.points, backAlong, metres)) <= apart;
  const most = Math.min(cameAlong.at(-1)!, backAlong.at(-1)!);
  let metres = 0;
  while (metres < most && isBeside(metres + 1)) metres++;
  const from = pointAt(came, cameAlong, metres);
  const isLeft = (_: unknown, i: number): boolean => backAlong[i]! > metres || i === back.points.length - 1;
  const rest = { line: back.line, points: [from, ...back.points.filter(isLeft)] };
  const before = came.filter((_, i) => cameAlong[i]! > metres).toReversed();
  return before.length > 0 ? [{ line: there.line, points: [...before, from] }, rest] : [rest];
}
