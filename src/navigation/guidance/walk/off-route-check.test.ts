import { expect, test } from "vitest";
import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import { type Metres, place } from "../way/test-way.ts";
import { WayLine } from "../way/way-line.ts";
import { OffRouteCheck } from "./off-route-check.ts";
import { WalkerOnWay } from "./walker-on-way.ts";

test.each([
  { accuracy: 5, aside: 45, within: 3 },
  { accuracy: 14, aside: 45, within: 12 },
  { accuracy: 14, aside: 33, within: Infinity },
])("$aside m beside the way, known within $accuracy m, is off it after $within positions", (spot) => {
  const { accuracy, aside, within } = spot;
  const check = new OffRouteCheck(() => 0);
  const fixes = Array.from({ length: 15 }, (_, timestamp) =>
    check.judge({ accuracy, speed: 1, timestamp, gpsValid: true }, { aside, walked: 0 }),
  );
  const first = fixes.indexOf("left") + 1 || Infinity;
  expect(first).toBeLessThanOrEqual(within);
  expect(first === Infinity).toBe(within === Infinity);
});

/** Metres north after which somebody is found off a way that goes north for 100 m, and then on to other places. */
function walkNorth(metres: number, errorAt: (second: number) => Metres, on: readonly Metres[] = [[-200, 100]]) {
  const walker = new WalkerOnWay(() => 0);
  walker.follow(new WayLine([place([0, 0]), place([0, 100]), ...on.map(place)]));
  const check = new OffRouteCheck(() => 0);
  for (let second = 1; second <= metres; second++) {
    const [east, north] = errorAt(second);
    const { latitude: lat, longitude: lng } = place([east, second + north]);
    const fix = { lat, lng, accuracy: 12, speed: 1, bearing: 360, timestamp: second * 1000, gpsValid: true };
    walker.locate(fix as LocationData);
    if (check.judge(fix, walker.astray) === "left") return second;
  }
  return undefined;
}

test("who goes straight on at a corner is off the way within 45 m, whichever way their positions err", () => {
  for (const error of [
    [0, 0],
    [10, 0],
    [0, -10],
    [-10, 5],
  ] as const) {
    const found = walkNorth(160, () => error)!;
    expect(found).toBeGreaterThan(115);
    expect(found).toBeLessThan(145);
  }
});

test("who is on the way isn't off it when their positions stray by 35 m for a while", () => {
  const stray = (second: number): Metres => [second > 40 && second < 55 ? 35 : 8, 0];
  expect(walkNorth(100, stray)).toBeUndefined();
});

test("who walks past a footbridge is off the way well before they are across the road from its end", () => {
  const overBridge: readonly Metres[] = [
    [-30, 100],
    [-30, 200],
  ];
  for (const error of [
    [0, 0],
    [8, 0],
    [-5, 0],
    [0, -10],
  ] as const) {
    expect(walkNorth(180, () => error, overBridge)).toBeLessThan(160);
  }
});
