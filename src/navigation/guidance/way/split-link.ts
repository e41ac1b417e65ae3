import { bearingTo, distanceTo, normalizeAngle } from "../../../positioning/distance-and-bearing.ts";
import type { Link } from "./link.ts";
import type { SubLink } from "./sub-link.ts";
import { turnAngle, turnFromAngle } from "./turn-direction.ts";
import { WayLine } from "./way-line.ts";

/** Smaller bends are how maps are drawn. */
const noticeable = 10;

/** What one of a link's own points is: nothing special, a corner, or a part of a corner nearby. */
export type PointRole = "plain" | "nearCorner" | { readonly corner: number };

type Bend = { readonly start: number; count: number; angle: number; readonly isCorner: boolean };

/**
 * Cuts a link into straight pieces and curves. A corner stands alone; bends to the same side without a corner among them
 * form one curve. `roleOf` tells what the whole way makes of a coordinate: by itself a link knows only its own shape.
 */
export function splitLink(
  link: Link,
  step: number,
  linkIndex: number,
  roleOf: (coordinate: number) => PointRole = rolesAlone(link),
): SubLink[] {
  const { coordinates, roadName, formWay } = link;
  const last = coordinates.length - 1;
  if (last < 1) return [];

  const piece = (coordFrom: number, coordTo: number, bend?: Bend): SubLink => {
    const points = coordinates.slice(coordFrom, coordTo + 1);
    return {
      index: -1,
      step,
      link: linkIndex,
      coordFrom,
      coordTo,
      points,
      linkEnd: coordTo === last,
      category: bend && !bend.isCorner && bend.count > 1 ? "curve" : "line",
      direction: bend ? turnFromAngle(bend.angle) : "straight",
      acc: bend?.angle ?? 0,
      segs: bend?.count ?? coordTo - coordFrom,
      pathLen: points.reduce((sum, point, i) => (i === 0 ? 0 : sum + distanceTo(points[i - 1]!, point)), 0),
      distFromStart: 0,
      distToEnd: 0,
      aggDistToEnd: 0,
      road: roadName,
      formWay,
      crossing: false,
      tl: false,
      n: 0,
      type: "none",
    };
  };

  const pieces: SubLink[] = [];
  let end = 0;
  for (const bend of bendsAlong(link, roleOf)) {
    if (end < bend.start) pieces.push(piece(end, bend.start));
    end = bend.start + bend.count;
    pieces.push(piece(bend.start, end, bend));
  }
  if (end < last) pieces.push(piece(end, last));
  return pieces;
}

function bendsAlong({ coordinates }: Link, roleOf: (coordinate: number) => PointRole) {
  const bends: Bend[] = [];
  let run: Bend | undefined;
  const closeRun = () => {
    if (run && Math.abs(run.angle) >= turnAngle) bends.push(run);
    run = undefined;
  };
  let heading: number | undefined;
  for (let i = 0; i < coordinates.length - 1; i++) {
    const [from, to] = [coordinates[i]!, coordinates[i + 1]!];
    // A doubled point has no direction.
    if (distanceTo(from, to) < 0.01) continue;
    const before = heading;
    heading = bearingTo(from, to);
    const role = i === 0 ? "plain" : roleOf(i);
    if (typeof role === "object") {
      closeRun();
      bends.push({ start: i, count: 1, angle: role.corner, isCorner: true });
    }
    if (before === undefined || role !== "plain") continue;
    const angle = normalizeAngle(heading - before);
    if (Math.abs(angle) < noticeable) continue;
    if (run && Math.sign(run.angle) === Math.sign(angle)) {
      run.count++;
      run.angle += angle;
    } else {
      closeRun();
      run = { start: i, count: 1, angle, isCorner: false };
    }
  }
  closeRun();
  return bends;
}

const rolesAlone = ({ coordinates }: Link) => pointRoles(new WayLine(coordinates));

/** What each point of a line is. */
export function pointRoles(line: WayLine): (point: number) => PointRole {
  const corners = line.corners();
  return (point) => {
    const corner = corners.find((candidate) => line.isSamePlace(candidate.point, point));
    if (corner) return { corner: corner.angle };
    return corners.some((candidate) => line.isNear(candidate.point, point)) ? "nearCorner" : "plain";
  };
}
