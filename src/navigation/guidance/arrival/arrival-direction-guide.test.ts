/*
 * Tests the arrival guide with made-up senses and a made-up voice, on a fake clock. Each test
 * feeds in headings, positions and steps, lets time pass and then compares the sentences spoken
 * since it last asked. The first three follow exact sentences through turns, walks and a change of
 * goal. The last one simulates long stays with drifting positions and judges how often the guide
 * speaks and whether the sides it names are true.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Listeners } from "../../../platform/listeners.ts";
import type { Fix } from "../../../platform/map/sdk/position-source.ts";
import { WalkingPhone } from "../../../platform/map/walk/walking-phone.ts";
import { randomFrom } from "../../../platform/numbers/test-random.ts";
import { normalizeAngle } from "../../../positioning/distance-and-bearing.ts";
import { place, type Metres } from "../way/test-way.ts";
import { ArrivalDirectionGuide, type ArrivalSenses } from "./arrival-direction-guide.ts";

// How positions drift depends on the time of day.
beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** A guide whose sentences take four seconds, and somebody to guide. */
function setUp() {
  const heard: string[] = [];
  // Starts minus stops, so 0 means that the guide has given the compass back.
  let compassUsers = 0;
  let speaking: { end: (interrupted: boolean) => void; timer: ReturnType<typeof setTimeout> } | undefined;
  const headings = new Listeners<number>();
  const locations = new Listeners<Parameters<Parameters<ArrivalSenses["onLocation"]>[0]>[0]>();
  const steps = new Listeners<void>();
  const guide = new ArrivalDirectionGuide(
    {
      startCompassUpdates: async () => (compassUsers += 1),
      stopCompassUpdates: async () => (compassUsers -= 1),
      onHeading: (listener) => headings.add(listener),
      onLocation: (listener) => locations.add(listener),
      onStep: (listener) => steps.add(listener),
      lastKnownLocation: () => undefined,
    },
    () => ({
      // Takes the words from textNow, not from the text passed along, since that call is also
      // where the guide records what it has said.
      speakWhatHolds(_text, textNow, _kind, onEnded) {
        heard.push(textNow());
        const end = (interrupted: boolean) => {
          speaking = undefined;
          if (interrupted) heard.push("cut off");
          onEnded?.(interrupted, interrupted ? "cutOff" : "heard");
        };
        speaking = { end, timer: setTimeout(() => end(false), 4000) };
      },
      // The body has no await, so it runs to its end within the call. The guide therefore knows
      // that the old sentence has ended before it sets up a new search.
      async stopNavigationSpeech() {
        clearTimeout(speaking?.timer);
        speaking?.end(true);
      },
      releaseNavigationTts() {},
    }),
  );
  return {
    guide,
    compassUsers: () => compassUsers,
    // Empties the list as it returns it, so each expectation covers only what came after the
    // previous one.
    heard: () => heard.splice(0),
    face: (heading: number) => headings.tell(heading),
    // Tells the position first and then lets the time pass. Even the default second outlasts the
    // 200 ms for which the guide gathers news.
    stand: (at: Metres, accuracy = 5, seconds = 1, onWay?: Metres) => {
      const point = (metres: Metres) => ({ lat: place(metres).latitude, lng: place(metres).longitude });
      locations.tell({ ...point(at), accuracy, ...(onWay && { routeAttached: point(onWay) }) });
      vi.advanceTimersByTime(seconds * 1000);
    },
    locate: ({ latitude, longitude, accuracy = 0 }: Fix) => locations.tell({ lat: latitude, lng: longitude, accuracy }),
    step: () => steps.tell(),
  };
}

test("it says where the place lies, and again when the user turns or walks on", () => {
  const { guide, heard, face, stand, step, compassUsers } = setUp();
  guide.startArrivalGuide(place([30, 0]), "深圳湾公园");
  stand([0, 0]);
  expect(heard()).toEqual([]);
  face(0);
  stand([0, 0], 5, 5);
  expect(heard()).toEqual(["深圳湾公园在您的右侧，距离30米"]);
  // A turn of 10 degrees is below the 15 that count, and the distance is still 30, so nothing new
  // is said.
  face(10);
  stand([0, 0], 5, 5);
  expect(heard()).toEqual([]);
  face(90);
  stand([0, 0], 5, 5);
  expect(heard()).toEqual(["深圳湾公园在您的前方，距离30米"]);
  step();
  stand([10, 0], 5, 5);
  step();
  stand([26, 0], 5, 5);
  // At [10, 0] the goal is 20 m away, 10 less than was said, where 5 would do. At [26, 0] the 4 m
  // left are within the accuracy of 5, so no side is named.
  expect(heard()).toEqual(["深圳湾公园在您的前方，距离20米", "深圳湾公园，距离4米"]);
  guide.stopArrivalGuide();
  face(180);
  stand([0, 0], 5, 5);
  expect([heard(), compassUsers()]).toEqual([[], 0]);
});

test("a sentence is finished, then what is true by then is said; a new search needn't wait for the old", () => {
  const { guide, heard, face, stand } = setUp();
  guide.startArrivalGuide(place([30, 0]), "东门");
  face(0);
  stand([0, 0]);
  face(90);
  stand([0, 0]);
  face(180);
  stand([0, 0]);
  // The first sentence lasts from 0.2 to 4.2 seconds. The turn to 90 falls within it and is never
  // spoken; at 4.4 only the heading of 180 counts, which puts the goal on the left.
  expect(heard()).toEqual(["东门在您的右侧，距离30米"]);
  stand([0, 0], 5, 3);
  expect(heard()).toEqual(["东门在您的左侧，距离30米"]);
  guide.startArrivalGuide(place([0, 40]), "出发点");
  face(0);
  stand([0, 0]);
  expect(heard()).toEqual(["cut off", "出发点在您的前方，距离40米"]);
});

test("the start of a way is looked for from where the user is, not from the way's nearest point", () => {
  const { guide, heard, face, stand, step } = setUp();
  guide.startArrivalGuide(place([0, 40]), "出发点", true);
  face(0);
  stand([0, 0], 5, 5);
  expect(heard()).toEqual([]);
  // The point on the way is 30 m from the user, more than the 5 allowed, so the user's own
  // position counts: 40 - 10 = 30. In the next call the two are 3 m apart, so the point on the way
  // counts: 40 - 20 = 20.
  stand([0, 10], 5, 5, [0, 40]);
  step();
  stand([0, 17], 5, 5, [0, 20]);
  expect(heard()).toEqual(["出发点在您的前方，距离30米", "出发点在您的前方，距离20米"]);
});

/**
 * Clockwise in steps of 45 degrees, so that index times 45 is the angle from straight ahead: "右侧"
 * is 2, thus 90.
 */
const sides = ["前方", "右前方", "右侧", "右后方", "后方", "左后方", "左侧", "左前方"];

/** Ten minutes beside the goal, ten times. `turns`: they look around, every 20 seconds. */
test.each([
  { metres: 12, drift: 3, turns: false },
  { metres: 12, drift: 6, turns: false },
  { metres: 25, drift: 6, turns: false },
  { metres: 12, drift: 6, turns: true },
  { metres: 25, drift: 3, turns: true },
])("who stands $metres m away hears few words, and true ones: drift $drift m, turns: $turns", (stay) => {
  const { metres, drift, turns } = stay;
  const random = randomFrom(27);
  const judged = { most: 0, sides: 0, wrong: 0 };
  for (let visit = 0; visit < 10; visit++) {
    const { guide, heard, face, locate } = setUp();
    const phone = new WalkingPhone(place([0, 0]));
    phone.drift = drift;
    const leave = phone.positions.watch(locate);
    guide.startArrivalGuide(place([0, metres]), "万象天地");
    // On the border between two words.
    let heading = 337.5;
    const perMinute = Array<number>(10).fill(0);
    for (let second = 0; second < 600; second++) {
      if (turns && second % 20 === 0) heading = 360 * random();
      face(heading + 6 * random() - 3);
      phone.accuracy = 8 * random();
      vi.advanceTimersByTime(1000);
      for (const text of heard()) {
        // Nothing ends the search during a visit, so each sentence must be heard out.
        expect(text).not.toBe("cut off");
        perMinute[Math.floor(second / 60)]! += 1;
        const side = sides.indexOf(/在您的(.+)，/.exec(text)?.[1] ?? "");
        // A sentence without a side counts towards its minute but can't be judged true or false.
        if (side < 0) continue;
        judged.sides++;
        // The goal lies due north, at 0. With a heading of 337.5, "右前方" points to 45 + 337.5 =
        // 382.5, which is 22.5 and passes, while "后方" points to 157.5 and is wrong.
        if (Math.abs(normalizeAngle(side * 45 + heading)) >= 90) judged.wrong++;
      }
    }
    // The busiest single minute of all ten visits, not an average.
    judged.most = Math.max(judged.most, ...perMinute);
    guide.closeArrivalGuide();
    leave();
  }
  expect(judged.most).toBeLessThanOrEqual(5);
  // Makes sure that the share below rests on enough sentences and never divides by 0. With fewer
  // than 50 of them, a single wrong side already exceeds 0.02.
  expect(judged.sides).toBeGreaterThanOrEqual(10);
  expect(judged.wrong / judged.sides).toBeLessThanOrEqual(0.02);
});
