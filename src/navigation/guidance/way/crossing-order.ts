import { bearingTo, normalizeAngle } from "../../../positioning/distance-and-bearing.ts";
import type { Step } from "../journey/step.ts";
import { formWays, type Link } from "./link.ts";
import { sideOf } from "./turn-direction.ts";

/** For each step that ends with a turn at traffic lights, whether one crosses first and turns then. */
export function analyseCrossingOrder(steps: readonly Step[]): ReadonlyMap<number, boolean> {
  const order = new Map<number, boolean>();
  steps.slice(0, -1).forEach(({ action, links }, step) => {
    const last = links?.at(-1);
    const [first, second] = steps[step + 1]!.links ?? [];
    if (sideOf(action) === 0 || !last?.hasTrafficLight || first?.formWay !== formWays.insideJunction || !second) return;
    const directions = [last, first, second].map(bearingOf);
    const [before, across, after] = directions;
    if (before === undefined || across === undefined || after === undefined) return;
    order.set(step, Math.abs(normalizeAngle(across - before)) < Math.abs(normalizeAngle(after - across)));
  });
  return order;
}

function bearingOf({ coordinates }: Link) {
  return coordinates.length < 2 ? undefined : bearingTo(coordinates[0]!, coordinates.at(-1)!);
}
