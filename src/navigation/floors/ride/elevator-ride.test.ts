import { expect, test } from "vitest";
import { planRide } from "./plan-ride.ts";
import { drawRides, isRightlyTold, rideScenes } from "./test-rides.ts";

test.each(Object.entries(rideScenes))("the arrival is told on the right floor and nowhere else: %s", (_, scene) => {
  const rides = drawRides(scene, 10);
  for (const events of rides) {
    expect(isRightlyTold(events, scene), JSON.stringify(events)).toBe(true);
    const starts = events.filter(({ what }) => what === "moving");
    expect(starts[0]!.afterStart).toBeLessThan(1.6);
    const isWrong = Math.sign(scene.stops[0]!) !== Math.sign(scene.target);
    expect(events.filter(({ what }) => what === "wrong")).toHaveLength(isWrong ? 1 : 0);
  }
});

test.each([
  { name: "floors far apart", to: 1009, start: 1010, expected: { tolerance: 0.2, sameFloor: false } },
  { name: "a mezzanine", to: 1009.85, start: 1010, expected: { tolerance: 0.075, sameFloor: false } },
  { name: "exactly at the limit", to: 1009.9, start: 1010, expected: { tolerance: 0.05, sameFloor: false } },
  { name: "the same height", to: 1009.95, start: 1010, expected: { tolerance: 0.025, sameFloor: true } },
])("the tolerance of $name", ({ to, start, expected }) => {
  const { tolerance, sameFloor } = planRide(
    new Map([
      ["1", 1010],
      ["2", to],
    ]),
    "1",
    "2",
    start,
  );
  expect({ tolerance: Number(tolerance.toFixed(6)), sameFloor }).toEqual(expected);
});
