import { expect, test } from "vitest";
import { WayLine } from "../../way/way-line.ts";
import { WalkerOnWay } from "./walker-on-way.ts";

const metre = 1 / 111_195;
/** On the equator, so that both are as long. */
const at = (east: number, north: number) => ({ latitude: north * metre, longitude: east * metre });

test.each([
  { who: "across the road", east: -24, goal: 8, isAcross: true },
  { who: "across the road from a stop beside the way", east: -24, goal: -2, isAcross: true },
  { who: "on the goal's side", east: 24, goal: 8, isAcross: false },
  { who: "on the way", east: -9, goal: 8, isAcross: false },
  { who: "as far beside it as rough positions err", east: -24, accuracy: 18, goal: 8, isAcross: false },
  { who: "on the way, and past its end", east: 0, past: 30, goal: 8, isAcross: false },
])("who arrives $who is across from the goal: $isAcross", ({ east, accuracy = 8, past = 0, goal, isAcross }) => {
  const walker = new WalkerOnWay(() => 0);
  walker.follow(new WayLine([at(0, 0), at(0, 100)]));
  for (let north = 0; north <= 95 + past; north++) {
    const { latitude: lat, longitude: lng } = at(east, north);
    const fix = { lat, lng, accuracy, speed: 1, bearing: 360, timestamp: north * 1000 };
    walker.locate(fix as Parameters<WalkerOnWay["locate"]>[0]);
  }
  expect(walker.isAcrossFrom(at(goal, 100))).toBe(isAcross);
});
