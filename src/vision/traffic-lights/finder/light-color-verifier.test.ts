import { expect, test } from "vitest";
import { colorEvidence, rankVerified } from "./light-color-verifier.ts";
import type { Picture } from "./picture.ts";
import type { TrafficLight } from "./traffic-light.ts";

const light = (label: 0 | 1, prob = 0.5): TrafficLight => ({ x: 20, y: 20, width: 20, height: 20, label, prob });
const plain = (red: number, green: number, blue: number): Picture => {
  const rgba = new Uint8Array(64 * 64 * 4);
  for (let at = 0; at < rgba.length; at += 4) rgba.set([red, green, blue], at);
  return { rgba, width: 64, height: 64 };
};

test.each<[string, Picture, TrafficLight, boolean]>([
  ["red on red", plain(220, 40, 30), light(0), true],
  ["green on red", plain(220, 40, 30), light(1), false],
  ["red on grey", plain(120, 120, 120), light(0), false],
  ["a sure light on grey", plain(120, 120, 120), light(0, 0.8), true],
  ["nothing to check it on", { rgba: new Uint8Array(0), width: 0, height: 0 }, light(1), true],
  ["a picture smaller than the sample", { ...plain(30, 220, 150), width: 4, height: 4 }, light(1), true],
])("%s", (_, picture, candidate, ok) => {
  expect(colorEvidence(candidate, picture).ok).toBe(ok);
});

test("the best four of those that pass are kept", () => {
  const picture = plain(220, 40, 30);
  const reds = [0.5, 0.9, 0.6, 0.7, 0.8].map((prob) => light(0, prob));
  const { candidates, ...counts } = rankVerified([light(1), ...reds], picture);
  expect(candidates.map(({ prob }) => prob)).toEqual([0.9, 0.8, 0.7, 0.6]);
  expect(counts).toEqual({ kept: 5, rejected: 1, failOpen: false });
});
