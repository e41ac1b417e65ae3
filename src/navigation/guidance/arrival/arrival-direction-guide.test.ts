import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Listeners } from "../../../platform/listeners.ts";
import { place, type Metres } from "../way/way-for-tests.ts";
import { ArrivalDirectionGuide, type ArrivalSenses } from "./arrival-direction-guide.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A guide whose sentences take four seconds, and somebody to guide. */
function setUp() {
  const heard: string[] = [];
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
      speakWhatHolds(_text, textNow, _kind, onEnded) {
        heard.push(textNow());
        const end = (interrupted: boolean) => {
          speaking = undefined;
          if (interrupted) heard.push("cut off");
          onEnded(interrupted, interrupted ? "cutOff" : "heard");
        };
        speaking = { end, timer: setTimeout(() => end(false), 4000) };
      },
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
    heard: () => heard.splice(0),
    face: (heading: number) => headings.tell(heading),
    stand: (at: Metres, accuracy = 5, seconds = 1, onWay?: Metres) => {
      const point = (metres: Metres) => ({ lat: place(metres).latitude, lng: place(metres).longitude });
      locations.tell({ ...point(at), accuracy, ...(onWay && { routeAttached: point(onWay) }) });
      vi.advanceTimersByTime(seconds * 1000);
    },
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
  stand([0, 10], 5, 5, [0, 40]);
  step();
  stand([0, 17], 5, 5, [0, 20]);
  expect(heard()).toEqual(["出发点在您的前方，距离30米", "出发点在您的前方，距离20米"]);
});

/** Ten minutes beside the goal: positions drift to another error every 25 seconds, the compass wavers between two words. */
test.each([
  { metres: 12, drift: 3 },
  { metres: 12, drift: 6 },
  { metres: 25, drift: 6 },
])("who stands $metres m away is left in peace, with positions $drift m off", ({ metres, drift }) => {
  let seed = 27;
  const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
  const error = (): Metres => {
    const angle = random() * 2 * Math.PI;
    return [drift * Math.sin(angle), drift * Math.cos(angle)];
  };
  for (let walk = 0; walk < 10; walk++) {
    const { guide, heard, face, stand } = setUp();
    guide.startArrivalGuide(place([0, metres]), "万象天地");
    let [from, to] = [error(), error()];
    for (let second = 0; second < 600; second++) {
      if (second % 25 === 0) [from, to] = [to, error()];
      const share = (second % 25) / 25;
      face(337.5 + 6 * random() - 3);
      stand([from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share], drift + 8 * random());
    }
    const sentences = heard();
    expect(sentences.length).toBeLessThan(10);
    // The goal lies ahead, a little to the right.
    expect(sentences.filter((text) => /cut off|左侧|后方/.test(text))).toEqual([]);
    guide.closeArrivalGuide();
  }
});
