import { hair } from "../../../positioning/floors/elevator-motion.ts";

const widestTolerance = 0.2;
const sameFloorDifference = 0.1;

/**
 * What the barometer will show at the target, and how exactly. `pressures` are those that were measured on the floors, in hPa,
 * `start` is that of the origin now: by a factor, since heavy air loses more with each metre.
 */
export function planRide(
  pressures: ReadonlyMap<string, number>,
  origin: string,
  target: string | undefined,
  start: number,
) {
  const [from, to] = [pressures.get(origin), target === undefined ? undefined : pressures.get(target)];
  if (from === undefined || to === undefined) return { tolerance: widestTolerance, sameFloor: false };
  const difference = Math.abs(to - from);
  return {
    targetPressure: (start * to) / from,
    // Floors that lie close together must not be taken for one another.
    tolerance: difference <= widestTolerance + hair ? difference / 2 : widestTolerance,
    sameFloor: difference < sameFloorDifference - hair,
  };
}
