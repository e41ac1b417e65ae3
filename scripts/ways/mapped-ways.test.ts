import { expect, test } from "vitest";
import type { LineKind } from "../../src/platform/map/engine/map-file.ts";
import type { Part } from "../../src/platform/map/engine/network.ts";
import { pavementLine } from "./mapped-ways.ts";

const part = (kind: LineKind, level: number, ...points: Part["points"]): Part => {
  return { line: { kind, name: "", width: kind === "street" ? 22 : 3, cost: 1, level, points }, points };
};

test("who walks on the pavement goes over a footbridge, and down its stairs to their foot, though it leads back from there", () => {
  const way = [
    part("footway", 0, [40, 40], [40, 14]),
    part("footbridge", 1, [40, 14], [40, -11]),
    part("steps", 1, [40, -11], [20, -11]),
    part("footway", 0, [20, -11], [20, 0]),
    part("street", 0, [20, 0], [200, 0]),
  ];
  const { nearest } = pavementLine([40, 40], way, 1, () => false);
  for (const place of [
    [40, 0],
    [40, -11],
    [30, -11],
    [20, -11],
  ] as const) {
    expect(nearest(place).distance).toBeLessThan(1.1);
  }
});
