import { bearingTo, distanceTo, normalizeAngle } from "../../../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../../../positioning/map-sdk/location-data.ts";
import { walkedCourse } from "../../../../positioning/walked-course.ts";
import type { WayLine } from "../../way/way-line.ts";

/** Metres aside: with less, one may still be on the pavement of the same street. */
const leastChange = 18;
/** Degrees between where the way leads before and after it, at most. */
const sameWay = 35;
/** Metres before it from which somebody may go over, and behind it until they must have: there the way goes straight on. */
const around = { before: 25, behind: 20 };
/** Whoever has gone over has walked at least this share of it. */
const leastShare = 0.4;
/** Some phones tell of no pace while their owner walks: with less than this share of how far they have come, nobody knows where. */
const leastKnown = 0.5;

type Change = {
  /** Metres along the way. */
  readonly from: number;
  readonly to: number;
  /** Where the way leads before it, and so far to the right it goes on. */
  readonly course: number;
  readonly right: number;
  /** What the walker has gone since they came near, and how far of that to the right; none once it is decided. */
  walked: { readonly from: LatLng | undefined; metres: number; right: number } | undefined;
};

/**
 * Where a way crosses a street and goes on along its other side, whoever misses it walks beside the way, as near as
 * positions err. But they have never walked across.
 */
export class ChangeOfSide {
  private changes: Change[] = [];
  private last = 0;

  follow(line: WayLine) {
    const corners = line.corners();
    this.changes = corners.slice(1).flatMap((corner, i): Change[] => {
      const [from, to] = [line.along[corners[i]!.point]!, line.along[corner.point]!];
      const legFrom = (metres: number) => bearingTo(line.pointAt(metres), line.pointAt(metres + 20));
      const [course, after] = [legFrom(Math.max(0, from - 20)), legFrom(to)];
      const [a, b] = [line.pointAt(from), line.pointAt(to)];
      const right = distanceTo(a, b) * sine(bearingTo(a, b) - course);
      const isOne = Math.abs(right) >= leastChange && Math.abs(normalizeAngle(after - course)) < sameWay;
      const [last, next] = [corners[i - 1], corners[i + 2]].map((other) => other && line.along[other.point]!);
      const isAlone = from - (last ?? -Infinity) >= around.before && (next ?? Infinity) - to >= around.behind;
      return isOne && isAlone ? [{ from, to, course, right, walked: { from: undefined, metres: 0, right: 0 } }] : [];
    });
  }

  /** True once somebody who is believed to be behind a change of side can't have made it. */
  isMissed(location: LocationData, along: number) {
    const { lat, lng, speed, timestamp } = location;
    const here = { latitude: lat, longitude: lng };
    const bearing = walkedCourse(location);
    const metres = bearing === undefined ? 0 : (speed * (timestamp - this.last)) / 1000;
    this.last = timestamp;
    let isMissed = false;
    for (const change of this.changes) {
      const { walked, course, right, to } = change;
      if (!walked) continue;
      if (!walked.from || along < change.from - around.before) {
        change.walked = { from: here, metres: 0, right: 0 };
        continue;
      }
      walked.metres += metres;
      walked.right += metres * sine((bearing ?? course) - course);
      // Where they are believed to be may have leapt there.
      if (along < to + around.behind || walked.metres < around.before) continue;
      const isKnown = walked.metres >= leastKnown * distanceTo(walked.from, here);
      isMissed ||= isKnown && walked.right / right < leastShare;
      change.walked = undefined;
    }
    return isMissed;
  }
}

const sine = (degrees: number) => Math.sin((degrees * Math.PI) / 180);
