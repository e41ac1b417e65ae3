import { bearing, Projection } from "../../map/engine/geometry.ts";
import type { Fix } from "../../map/sdk/position-source.ts";

/** Over so many milliseconds a walk stands out from the wandering of the fixes. */
const span = 5000;
/** Slower than this, in metres a second, nobody goes anywhere. */
const slowest = 0.5;

export type TimedFix = Fix & { readonly timestamp: number };

/** Many phones tell no speed: then it is taken from the fixes of the last seconds, and with it the direction. */
export function fillInMovement() {
  let recent: TimedFix[] = [];
  return (fix: TimedFix): TimedFix => {
    recent = [...recent.filter(({ timestamp }) => fix.timestamp - timestamp <= span), fix];
    if (fix.speed !== undefined) return fix;
    const first = recent[0]!;
    const seconds = (fix.timestamp - first.timestamp) / 1000;
    if (seconds < 2) return fix;
    const way = new Projection(first).toPoint(fix);
    const speed = Math.hypot(...way) / seconds;
    return speed < slowest ? { ...fix, speed: 0 } : { ...fix, speed, bearing: bearing([0, 0], way) };
  };
}
