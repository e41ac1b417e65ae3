import {
  bearing,
  crossingOf,
  distance,
  distancesAlong,
  lineDifference,
  lineLength,
  nearestOnLine,
  type Point,
  pointAt,
  turn,
} from "../../src/platform/map/engine/geometry.ts";
import { rules } from "../../src/platform/map/engine/route-rules.ts";
import { indexPieces } from "./lines-beside.ts";
import type { Draft } from "./mapped-lines.ts";

/** Metres from a street's kerb to the footway beside it, at most. */
const fromKerb = 10;
/** Metres within which a crossing that is mapped serves as well. */
const nextCrossing = 30;

type Cut = { readonly along: number; readonly id: string; readonly at: Point };

/**
 * Where a lane begins at a street's far side, people cross to it from the footway, whether or not the map joins the two. Else
 * the way would go on the roadway, and who walks beside that would be told to turn, and not that they have to cross.
 */
export function joinOppositeLanes(edges: readonly Draft[]): Draft[] {
  const isOnGround = ({ level }: Draft): boolean => level === 0;
  const ends = new Map<string, Draft[]>();
  for (const edge of edges) {
    if (edge.cost === 0) continue;
    for (const id of [edge.nodes[0]!, edge.nodes.at(-1)!]) ends.set(id, [...(ends.get(id) ?? []), edge]);
  }
  const footways = indexPieces(edges.filter((edge) => edge.kind === "footway" && isOnGround(edge)));
  const crossings = indexPieces(edges.filter(({ kind }) => kind === "crossing"));
  const roadways = indexPieces(edges.filter((edge) => ["street", "road"].includes(edge.kind) && isOnGround(edge)));
  const cuts = new Map<Draft, Cut[]>();
  const added: Draft[] = [];
  for (const [id, there] of ends) {
    const streets = there.filter(({ kind }) => kind === "street");
    const [lane, ...others] = there.filter(({ kind }) => kind !== "street");
    const width = Math.max(...streets.map((street) => street.width));
    if (!lane || others.length > 0 || streets.length !== 2 || width >= rules.mainRoad) continue;
    if (!there.every(isOnGround) || !["lane", "footway"].includes(lane.kind) || lineLength(lane.points) < 15) continue;
    const from = (edge: Draft): Point[] => (edge.nodes[0] === id ? edge.points : edge.points.toReversed());
    const at = from(lane)[0]!;
    const heading = (edge: Draft): number => bearing(at, pointAt(from(edge), distancesAlong(from(edge)), 10));
    const along = heading(streets[0]!);
    if (lineDifference(along, heading(lane)) < 45 || crossings(at, nextCrossing).length > 0) continue;
    const [near] = footways(at, width / 2 + fromKerb)
      .filter(({ edge, a, b }) => edge !== lane && lineDifference(along, bearing(a, b)) < 25)
      .map(({ edge }) => ({ edge, ...nearestOnLine(at, edge.points, distancesAlong(edge.points)) }))
      .filter(
        (one) => one.distance < width / 2 + fromKerb && one.along > 2 && one.along < lineLength(one.edge.points) - 2,
      )
      .sort((a, b) => a.distance - b.distance);
    if (!near) continue;
    const kerb = pointAt(near.edge.points, distancesAlong(near.edge.points), near.along);
    const isOpposite = Math.abs(turn(bearing(at, kerb), heading(lane))) > 100;
    const isFree = !roadways(at, near.distance).some(
      ({ edge, a, b }) => !streets.includes(edge) && crossingOf(at, kerb, a, b) !== undefined,
    );
    if (!isOpposite || !isFree || distance(at, kerb) < 2) continue;
    const over = `${id} over`;
    cuts.set(near.edge, [...(cuts.get(near.edge) ?? []), { along: near.along, id: over, at: kerb }]);
    added.push({ kind: "crossing", name: "", width: 3, cost: 2, level: 0, nodes: [over, id], points: [kerb, at] });
  }
  return [...edges.flatMap((edge) => cutAt(edge, cuts.get(edge) ?? [])), ...added];
}

function cutAt(edge: Draft, cuts: readonly Cut[]): Draft[] {
  const pieces: Draft[] = [];
  let rest = edge;
  let gone = 0;
  for (const { along, id, at } of cuts.toSorted((a, b) => a.along - b.along)) {
    const metres = distancesAlong(rest.points);
    const kept = metres.filter((there) => there < along - gone).length;
    pieces.push({ ...rest, nodes: [...rest.nodes.slice(0, kept), id], points: [...rest.points.slice(0, kept), at] });
    rest = { ...rest, nodes: [id, ...rest.nodes.slice(kept)], points: [at, ...rest.points.slice(kept)] };
    gone = along;
  }
  return [...pieces, rest];
}
