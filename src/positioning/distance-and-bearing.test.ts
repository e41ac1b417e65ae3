import { expect, test } from "vitest";
import { bearingTo, distanceTo, haversineDistance, normalizeAngle } from "./distance-and-bearing.ts";

const here = { latitude: 31.23, longitude: 121.47 };

test("distances are great-circle metres, the same both ways", () => {
  const there = { latitude: 31.25, longitude: 121.5 };
  expect(distanceTo(here, here)).toBe(0);
  expect(distanceTo(here, there)).toBe(distanceTo(there, here));
  expect(haversineDistance(31, 121, 32, 121)).toBeCloseTo(111_194.93, 1);
});

test("bearings run clockwise from north, below 360", () => {
  const towards = (north: number, east: number) =>
    bearingTo(here, { latitude: here.latitude + north, longitude: here.longitude + east });
  expect(towards(0.001, 0)).toBe(0);
  expect(towards(0, 0.001)).toBeCloseTo(90, 2);
  expect(towards(-0.001, 0)).toBeCloseTo(180, 5);
  expect(towards(0.001, -1e-18)).toBeLessThan(360);
});

test.each([
  [-340, 20],
  [340, -20],
  [180, 180],
  [-180, 180],
  [720, 0],
])("the angle %d is %d", (angle, folded) => expect(normalizeAngle(angle)).toBe(folded));
