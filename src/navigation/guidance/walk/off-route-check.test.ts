import { expect, test } from "vitest";
import { OffRouteCheck } from "./off-route-check.ts";

test.each([
  { accuracy: 5, aside: 45, within: 3 },
  { accuracy: 14, aside: 45, within: 12 },
  { accuracy: 14, aside: 33, within: Infinity },
])("$aside m beside the way, known within $accuracy m, is off it after $within positions", (place) => {
  const { accuracy, aside, within } = place;
  const check = new OffRouteCheck(() => 0);
  const fixes = Array.from({ length: 15 }, (_, timestamp) =>
    check.judge({ accuracy, speed: 1, timestamp, gpsValid: true }, aside),
  );
  const first = fixes.indexOf("left") + 1 || Infinity;
  expect(first).toBeLessThanOrEqual(within);
  expect(first === Infinity).toBe(within === Infinity);
});
