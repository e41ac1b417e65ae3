/*
 * Checks three things that positions and headings depend on: the heading from a phone's turns, the
 * speed and direction taken from recent fixes, and the age of a position by the phone's clock. The
 * first two are called directly with invented numbers, the last through browserPositions with fake
 * timers and a mocked geolocation.
 */
import { expect, test, vi } from "vitest";
import { browserPositions } from "./browser-positioning.ts";
import { fillInMovement } from "./fill-in-movement.ts";
import { headingOf } from "./heading-of.ts";

/** Degrees from one heading to another, the shorter way round. */
const apart = (one: number, other: number) => Math.abs(((one - other + 540) % 360) - 180);

test("a phone points the same way flat, tilted and upright, whichever way its top leans then", () => {
  for (let heading = 0; heading < 360; heading += 5) {
    for (const tilt of [0, 20, 40, 60, 85, 90, 95, 110]) {
      // Browsers count alpha counter-clockwise, hence 360 - heading. The tilts lie on both sides
      // of 45°, where headingOf changes from the top edge to the back.
      expect(apart(headingOf(360 - heading, tilt, 0), heading), `${heading} at ${tilt}`).toBeLessThan(1);
    }
  }
});

test("a phone that tells no speed has the one of its last fixes, and none while it only wavers", () => {
  const withMovement = fillInMovement();
  // On the equator a degree of longitude is about 111,195 metres, so a division places the phone
  // that many metres east.
  const walk = (second: number, metresEast: number) =>
    withMovement({ latitude: 0, longitude: metresEast / 111_195, timestamp: second * 1000 });
  expect(walk(0, 0)).not.toHaveProperty("speed");
  for (let second = 1; second < 6; second++) walk(second, second * 1.4);
  // The fixes of seconds 1 to 6 count: from 1.4 to 8.4 metres is 7 metres in 5 seconds.
  expect(walk(6, 8.4)).toMatchObject({
    speed: expect.closeTo(1.4, 1) as number,
    bearing: expect.closeTo(90, 0) as number,
  });
  // At second 12 the oldest fix left is that of second 7, one metre away: 0.2 metres a second is
  // below the slowest walk.
  for (let second = 7; second < 12; second++) walk(second, 8.4 + (second % 2));
  const resting = walk(12, 8.4);
  expect(resting.speed).toBe(0);
  expect(resting).not.toHaveProperty("bearing");
});

test.each([
  { what: "walks on", east: [0, 1.5, 2.7, 4.2, 5.6, 7], speed: 1.4 },
  { what: "leaps once", east: [0, 0, 0, 12, 12, 12], speed: 0 },
  { what: "wavers", east: [0, 2, -1, 3, 1, 4], speed: 0 },
])("a phone that says it stands while it $what", ({ east, speed }) => {
  const withMovement = fillInMovement();
  // A told speed of 0 is overruled only by steady movement. The leap fails because one step is
  // more than half the way, the wavering because 4 metres of way stand against 14 metres of steps.
  const fixes = east.map((metres, second) =>
    withMovement({ latitude: 0, longitude: metres / 111_195, timestamp: second * 1000, speed: 0 }),
  );
  expect(fixes.at(-1)!.speed).toBeCloseTo(speed, 1);
});

test("positions are as old as they are, though the satellites' clock, the phone's and the network's differ", async () => {
  // In seconds: what has passed since the last one, how far its clock is ahead of the phone's, and how old it is.
  const cases: readonly (readonly [passed: number, ahead: number, age: number])[] = [
    [1, -300, 0],
    [1, -300, 0],
    [240, -300, 200], // a page that was frozen hears first what it has missed
    [1, -300, 0],
    [1, 0, 0], // by the network
    [1, -300, 0],
    [1, 400, 0],
    [1, 400, 0.5],
  ];
  vi.useFakeTimers();
  const ages: number[] = [];
  // The order counts, as each position is dated from the one before. In the third case 240 seconds
  // pass but the timestamp advances by 40, so the position is 200 seconds old.
  for (const [passed, ahead, age] of cases) {
    vi.advanceTimersByTime(passed * 1000);
    const coords = { latitude: 31, longitude: 120, accuracy: 5, altitude: null, speed: 0, heading: null };
    const answer = { coords, timestamp: Date.now() + (ahead - age) * 1000 } as unknown as GeolocationPosition;
    vi.spyOn(navigator.geolocation, "getCurrentPosition").mockImplementation((hear) => hear(answer));
    ages.push((Date.now() - (await browserPositions.current())!.timestamp!) / 1000);
  }
  vi.useRealTimers();
  vi.restoreAllMocks();
  expect(ages).toEqual(cases.map(([, , age]) => age));
});
