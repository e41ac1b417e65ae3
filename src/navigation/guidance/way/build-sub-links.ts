import { type Step, stepActionFromText, type StepFacility } from "../journey/step.ts";
import { crossingAt, litCrossings } from "./crossings.ts";
import { facilitiesByStep } from "./facilities.ts";
import { formWays, type Link } from "./link.ts";
import { pointRoles, splitLink } from "./split-link.ts";
import type { SubLink } from "./sub-link.ts";
import { isTurn, sideOf, turnFromAngle, type LinkTurnDirection } from "./turn-direction.ts";
import { WayLine } from "./way-line.ts";

/** A bend this small is a choice between two ways only where the map says so. */
const forkAngle = 15;
/** Less is no turn, whatever the map's word for it. */
const halfTurn = 45;

/** Degrees: who turns by so much goes back beside where they came from. Stairs and bridges are square, however they are drawn. */
const leadsBack = { onStreets: 150, onClimbs: 130 };
const climbs: readonly (StepFacility | undefined)[] = ["overpass", "underpass", "stairs", "escalator"];

/** Metres: a street so near behind a fork is crossed before anybody can have heard of both. */
const rightBehind = 6;

/** A link among all links of the way. */
type PlacedLink = {
  readonly link: Link;
  readonly step: number;
  readonly place: number;
  /** The number of its first coordinate on the way's line. */
  readonly firstPoint: number;
};

/** A piece with the number of its last coordinate on the way's line, and its link's among all links. */
type PlacedPiece = { readonly piece: SubLink; readonly end: number; readonly placedLink: number };

/** The links of all steps as one line. */
export const wayLine = (steps: readonly Step[]) =>
  new WayLine(steps.flatMap(({ links = [] }) => links.flatMap(({ coordinates }) => coordinates)));

/** All pieces of a way in their order, with their turns, crossings and distances. */
export function buildSubLinks(steps: readonly Step[], line = wayLine(steps)): SubLink[] {
  const links = placeLinks(steps);
  const roleOf = pointRoles(line);
  const pieces = links.flatMap(({ link, step, place, firstPoint }, placedLink) =>
    splitLink(link, step, place, (coordinate) => roleOf(firstPoint + coordinate)).map((piece) => ({
      piece,
      end: firstPoint + piece.coordTo,
      placedLink,
    })),
  );
  const turns = turnsAfter(pieces, line, steps);
  const lit = litCrossings(links.map(({ link }) => link));
  const total = pieces.reduce((sum, { piece }) => sum + piece.pathLen, 0);

  const facilities = facilitiesByStep(steps);
  const backTo = (index: number) => {
    if (!isTurn(turns[index - 1])) return undefined;
    const isClimb = [index - 1, index].some((place) => climbs.includes(facilities[pieces[place]!.piece.step]));
    const { end } = pieces[index - 1]!;
    const isBack = Math.abs(line.bendBetweenCorners(end)) >= (isClimb ? leadsBack.onClimbs : leadsBack.onStreets);
    return isBack ? line.bearingBehind(end) : undefined;
  };

  let walked = 0;
  const complete = pieces.map(({ piece, end, placedLink }, index): SubLink => {
    const next = pieces[index + 1]?.piece;
    const distFromStart = walked;
    walked += piece.pathLen;
    const crossing = crossingAt({
      lights: piece.linkEnd ? lit.get(placedLink) : undefined,
      link: links[placedLink]!.link,
      nextLink: links[placedLink + 1]?.link,
      nextPiece: next,
      isStraightOn: piece.linkEnd && turns[index] === "straight",
      bend: line.bendAt(end),
    });
    const crossesFirst = crossing.type === "crossAndTurn" && next?.formWay === formWays.insideJunction;
    return {
      ...piece,
      ...crossing,
      index,
      distFromStart,
      distToEnd: Math.max(0, total - walked),
      boundary: turns[index],
      exitDir: crossesFirst ? turns[index + 1] : undefined,
      backTo: backTo(index),
    };
  });
  return withGuidancePoints(withCrossingsBehindForks(complete));
}

/**
 * Where a way forks in the middle of a street that it crosses, the fork's words tell of the street, too. Behind a real turn it
 * is the street that one comes along: who walks on the near side needn't cross it.
 */
function withCrossingsBehindForks(pieces: readonly SubLink[]): SubLink[] {
  const isRightBehind = (fork: SubLink | undefined, street: SubLink | undefined) =>
    (fork?.boundary === "slightLeft" || fork?.boundary === "slightRight") &&
    !fork.crossing &&
    street?.crossing === true &&
    street.pathLen <= rightBehind &&
    !isTurn(street.boundary) &&
    !isTurn(street.exitDir);
  return pieces.map((piece, index) => {
    const next = pieces[index + 1];
    if (isRightBehind(piece, next)) return { ...piece, crossing: true, tl: next!.tl, n: next!.n, type: "turnAndCross" };
    if (!isRightBehind(pieces[index - 1], piece)) return piece;
    return { ...piece, crossing: false, tl: false, n: 0, type: "none" };
  });
}

function placeLinks(steps: readonly Step[]) {
  const links: PlacedLink[] = [];
  let firstPoint = 0;
  steps.forEach((step, index) =>
    step.links?.forEach((link, place) => {
      links.push({ link, step: index, place, firstPoint });
      firstPoint += link.coordinates.length;
    }),
  );
  return links;
}

/** The turn from each piece into the next; the last has none. */
function turnsAfter(pieces: readonly PlacedPiece[], line: WayLine, steps: readonly Step[]) {
  const roleOf = pointRoles(line);
  const linkEnds = pieces.filter(({ piece }) => piece.linkEnd).map(({ end }) => end);
  const wideCorners = line.wideCorners(linkEnds);

  return pieces.map(({ piece, end }, index): LinkTurnDirection | undefined => {
    const next = pieces[index + 1]?.piece;
    if (!next) return undefined;
    const role = roleOf(end);
    if (typeof role === "object") return turnFromAngle(role.corner);
    if (role === "nearCorner" || !piece.linkEnd) return "straight";
    const fork = next.step === piece.step ? "straight" : forkAt(line, end, steps[piece.step]!);
    if (isTurn(fork)) return fork;
    // A bend that several links share is no curve of any of them.
    const wide = wideCorners.find(({ point }) => point === end);
    if (!wide || piece.category === "curve" || next.category === "curve") return "straight";
    return wide.angle > 0 ? "turnRight" : "turnLeft";
  });
}

/**
 * Where a path forks, the map ends a step, and its action names the side of the branch. The branch must lead aside: a
 * step to the left and on is none, unless one of the two is a corner, which is told by itself.
 */
function forkAt(line: WayLine, point: number, step: Step): LinkTurnDirection {
  // Where a crossing follows, the map names that, and the way to it beside it.
  const action = step.action === "straight" ? stepActionFromText(step.assistantAction) : step.action;
  const side = sideOf(action);
  const bends = [line.bendAt(point) * side, line.bendBetweenCorners(point) * side];
  if (side === 0 || Math.min(...bends) < forkAngle) return "straight";
  if (Math.max(...bends) >= halfTurn) return action as LinkTurnDirection;
  return side < 0 ? "slightLeft" : "slightRight";
}

/** From the end of each step backwards: where the next turn, crossing or curve is. */
function withGuidancePoints(pieces: readonly SubLink[]) {
  let next = 0;
  return pieces
    .toReversed()
    .map((piece, i, reversed) => {
      if (reversed[i - 1]?.step !== piece.step) next = piece.distToEnd;
      if (piece.category === "curve") next = piece.distToEnd + piece.pathLen;
      else if (isTurn(piece.boundary) || piece.crossing) next = piece.distToEnd;
      return { ...piece, aggDistToEnd: next };
    })
    .toReversed();
}
