import { expect, test } from "vitest";
import type { Picture } from "./picture.ts";
import { mergeDuplicates, orderTilesByColor, regionFromPrevious, tileGrid, tileOffsets } from "./tiles.ts";
import type { TrafficLight } from "./traffic-light.ts";

const light = (x: number, y: number, width: number, height: number, label: 0 | 1 = 0, prob = 0.8): TrafficLight => ({
  x,
  y,
  width,
  height,
  label,
  prob,
});
const frame = { width: 1080, height: 1920 };

test("tiles cover a picture, the likeliest place first", () => {
  expect(tileOffsets(1920, 640)).toEqual([0, 576, 1152, 1280]);
  expect(tileOffsets(640, 640)).toEqual([0]);
  const corners = (side: number) => tileGrid(frame, side).map(({ x, y }) => [x, y]);
  const sliding = [1152, 1280, 576, 0].flatMap((y) => [0, 440].map((x) => [x, y]));
  expect(corners(640)).toEqual(sliding);
  expect(corners(1080)).toEqual([840, 0].map((y) => [0, y]));
});

test("tiles with lit colours come first, the others keep their order", () => {
  const [width, height] = [300, 100];
  const picture: Picture = { rgba: new Uint8Array(width * height * 4).fill(90), width, height };
  const tiles = [0, 100, 200].map((x) => ({ x, y: 0, width: 100, height: 100 }));
  expect(orderTilesByColor(picture, tiles)).toEqual(tiles);
  for (let y = 40; y < 60; y++) for (let x = 240; x < 260; x++) picture.rgba.set([255, 40, 30], (y * width + x) * 4);
  expect(orderTilesByColor(picture, tiles).map(({ x }) => x)).toEqual([200, 0, 100]);
});

test.each<
  [string, TrafficLight[], { width: number; height: number }, [x: number, y: number, side: number] | undefined]
>([
  ["nothing is followed", [], frame, undefined],
  ["a small light", [light(500, 900, 20, 20)], frame, [190, 590, 640]],
  ["a light in the corner", [light(0, 0, 20, 20)], frame, [0, 0, 640]],
  ["two", [light(400, 900, 20, 20), light(700, 900, 20, 20)], frame, [144, 494, 832]],
  ["two that are too far apart", [light(780, 290, 52, 52), light(180, 1416, 8, 8, 1)], frame, undefined],
  ["a third one elsewhere", [light(0, 0, 5, 5), light(400, 900, 20, 20), light(700, 900, 20, 20)], frame, undefined],
  // Rounded both ways, the square would end a pixel beyond the edge.
  ["at the edge, in parts of a pixel", [light(804.75, 900, 275.25, 20)], frame, [364, 552, 716]],
  ["most of the picture", [light(200, 200, 20, 20)], { width: 480, height: 640 }, undefined],
])("around %s", (_, previous, size, expected) => {
  const region = regionFromPrevious(previous, size);
  expect(region && [region.x, region.y, region.width]).toEqual(expected);
});

test("a lamp that two tiles have seen is one, and the larger box stays", () => {
  const near = light(100, 100, 40, 40);
  const other = light(300, 100, 10, 10, 1);
  expect(mergeDuplicates([light(110, 100, 36, 40, 1, 0.95), other, near])).toEqual([near, other]);
  expect(mergeDuplicates([light(100, 100, 8, 8), near])).toEqual([near]);
});
