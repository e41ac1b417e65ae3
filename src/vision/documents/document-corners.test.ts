import { expect, test } from "vitest";
import { documentsInPicture } from "./document-corners.ts";
import { maskSheet, seeSheet } from "./test-hand.ts";
import { steadyCorners } from "./steady-corners.ts";

const upright = { width: 1080, height: 1920 };

function maskOf(rows: readonly string[]) {
  return {
    mask: Uint8Array.from(rows.join(""), (cell) => (cell === "#" ? 1 : 0)),
    maskWidth: rows[0]!.length,
    maskHeight: rows.length,
  };
}

test("the most confident sheet, back in the upright picture and within it", () => {
  // The picture reaches from 140 to 500 in its square of 640.
  const box = { x: 100, y: 320, width: 220, height: 400, mask: new Uint8Array(), maskWidth: 0, maskHeight: 0 };
  const results = documentsInPicture(
    [
      { ...box, probability: 0.6, x: 300 },
      { ...box, probability: 0.9 },
    ],
    upright,
  );
  expect(results).toHaveLength(1);
  expect(results[0]).toMatchObject({
    index: 1,
    confidence: 0.9,
    normX: 0,
    normY: 0.5,
    normWidth: 0.5,
    normHeight: 0.5,
  });
  expect(results[0]!.corners).toEqual([
    { x: 0, y: 0.5 },
    { x: 0.5, y: 0.5 },
    { x: 0.5, y: 1 },
    { x: 0, y: 1 },
  ]);
});

test.each([0, 25, -38])("a mask shows the corners of a receipt that is turned by %d°", (turn) => {
  const phone = { x: 0, y: 0, height: 34, turn, leftUp: 5, topUp: -5 };
  const whole = seeSheet({ width: 8, height: 17 }, phone, upright)!;
  const [known] = documentsInPicture([whole], upright);
  const [seen] = documentsInPicture([maskSheet(whole.corners!, whole)], upright);
  for (const [at, { x, y }] of known!.corners.entries()) {
    expect(Math.hypot(x - seen!.corners[at]!.x, y - seen!.corners[at]!.y)).toBeLessThan(0.015);
  }
});

test.each([
  ["no cell", ["...", "..."]],
  ["one cell", ["...", ".#."]],
  ["one line", ["######", "......"]],
])("there are always four distinct corners: %s", (_, rows) => {
  const found = { probability: 1, x: 200, y: 200, width: 200, height: 300, ...maskOf(rows) };
  const [document] = documentsInPicture([found], upright);
  expect(new Set(document!.corners.map(({ x, y }) => `${x} ${y}`)).size).toBe(4);
});

test("corners that jump by a cell of the mask hardly move, and a sheet that moves is followed at once", () => {
  const sheetAt = (x: number) =>
    documentsInPicture([{ probability: 1, x, y: 100, width: 200, height: 300, ...maskOf(["."]) }], upright)[0]!;
  const left = ({ corners: [{ x }] }: ReturnType<typeof sheetAt>) => x;
  const [still, jumped, moved] = [sheetAt(200), sheetAt(204), sheetAt(240)];
  const steady = steadyCorners(still, jumped);
  expect(left(jumped) - left(still)).toBeGreaterThan(0.01);
  expect(left(steady) - left(still)).toBeLessThan(0.005);
  expect(steadyCorners(steady, moved)).toEqual(moved);
});
