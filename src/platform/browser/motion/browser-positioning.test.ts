import { expect, test } from "vitest";
import { fillInMovement } from "./fill-in-movement.ts";
import { headingOf } from "./heading-of.ts";

/** Degrees from one heading to another, the shorter way round. */
const apart = (one: number, other: number) => Math.abs(((one - other + 540) % 360) - 180);

test("a phone points the same way flat, tilted and upright, whichever way its top leans then", () => {
  for (let heading = 0; heading < 360; heading += 5) {
    for (const tilt of [0, 20, 40, 60, 85, 90, 95, 110]) {
      expect(apart(headingOf(360 - heading, tilt, 0), heading), `${heading} at ${tilt}`).toBeLessThan(1);
    }
  }
});

test("a phone that tells no speed has the one of its last fixes, and none while it only wavers", () => {
  const withMovement = fillInMovement();
  const walk = (second: number, metresEast: number) =>
    withMovement({ latitude: 0, longitude: metresEast / 111_195, timestamp: second * 1000 });
  expect(walk(0, 0)).not.toHaveProperty("speed");
  for (let second = 1; second < 6; second++) walk(second, second * 1.4);
  expect(walk(6, 8.4)).toMatchObject({
    speed: expect.closeTo(1.4, 1) as number,
    bearing: expect.closeTo(90, 0) as number,
  });
  for (let second = 7; second < 12; second++) walk(second, 8.4 + (second % 2));
  const resting = walk(12, 8.4);
  expect(resting.speed).toBe(0);
  expect(resting).not.toHaveProperty("bearing");
});
