import { bearing, distance, Projection } from "../../map/engine/geometry.ts";
import type { Fix } from "../../map/sdk/position-source.ts";

/** Over so many milliseconds a walk stands out from the wandering of the fixes. */
const span = 5000;
/** Slower than this, in metres a second, nobody goes anywhere. */
const slowest = 0.5;

/** In metres over a span: so far nobody wavers in one direction. */
const clearWay = 4;

export type TimedFix = Fix & { readonly timestamp: number };

/** Many phones tell no speed, or always 0: then it is taken from the fixes of the last seconds, and with it the direction. */
export function fillInMovement() {
  let recent: TimedFix[] = [];
  return (fix: TimedFix): TimedFix => {
    recent = [...recent.filter(({ timestamp }) => fix.timestamp - timestamp <= span), fix];
    if (fix.speed !== undefined && (fix.speed > 0 || !movesOn(recent))) return fix;
    const first = recent[0]!;
    const seconds = (fix.timestamp - first.timestamp) / 1000;
    if (seconds < 2) return fix;
    const way = new Projection(first).toPoint(fix);
    const speed = Math.hypot(...way) / seconds;
    return speed < slowest ? { ...fix, speed: 0 } : { ...fix, speed, bearing: bearing([0, 0], way) };
  };
}

/** Step by step and straight on: neither a leap nor the wandering at rest. */
function movesOn(fixes: readonly TimedFix[]) {
  const projection = new Projection(fixes[0]!);
  const points = fixes.map((fix) => projection.toPoint(fix));
  const steps = points.slice(1).map((point, i) => distance(points[i]!, point));
  const way = distance(points[0]!, points.at(-1)!);
  const sum = steps.reduce((metres, step) => metres + step, 0);
  return way >= clearWay && way >= 0.8 * sum && Math.max(...steps) <= way / 2;
}
