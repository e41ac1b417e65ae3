import { expect, test } from "vitest";
import { MagneticDisturbanceDetector } from "./magnetic-disturbance-detector.ts";

test.each<[what: string, readings: [heading: number, accuracy: number][], level: string, weight: number]>([
  [
    "an inexact compass",
    [
      [10, 30],
      [10, -1],
      [10, 30],
    ],
    "disturbed",
    0.1,
  ],
  ["a compass that is exact again", [...Array(3).fill([10, 30]), ...Array(6).fill([10, 5])], "undisturbed", 1],
  [
    "a heading that jumps",
    [
      [0, 5],
      [90, 5],
      [0, 5],
      [90, 5],
    ],
    "suspected",
    0.5,
  ],
  [
    "a turn across north",
    [
      [350, 5],
      [10, 5],
      [350, 5],
      [10, 5],
    ],
    "undisturbed",
    1,
  ],
])("%s", (_, readings, level, weight) => {
  let time = 0;
  const detector = new MagneticDisturbanceDetector(() => time);
  for (const [heading, accuracy] of readings) {
    detector.update(heading, accuracy);
    time += 100;
  }
  expect(detector).toMatchObject({ level, weight });
});
