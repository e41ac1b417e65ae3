import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { motionFlags } from "../../positioning/motion-state.ts";
import type { CameraFrame } from "../../platform/camera.ts";
import { ImageSelector } from "./image-selector.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const frame = (change: Partial<CameraFrame> = {}): CameraFrame => ({
  id: 1,
  time: Date.now(),
  width: 2,
  height: 2,
  measures: {},
  ...change,
});

function startSelector(settings: ConstructorParameters<typeof ImageSelector>[1] = {}) {
  const hand = { motionState: { flags: 0, linear: 0, angular: 0 }, isStableLongEnough: false };
  const selector = new ImageSelector<string>(hand, settings);
  /** Offers frames `gap` ms apart and gives the names of those that were chosen, each with its place. */
  const offer = (frames: readonly CameraFrame[], gap: number) =>
    frames.flatMap((one, place) => {
      const chosen = selector.offerFrame(one, `frame ${place}`);
      vi.advanceTimersByTime(gap);
      return chosen ? [`${chosen.extra} at ${place}`] : [];
    });
  return { hand, selector, offer };
}

test("the best frame of each while is chosen: the shortest exposure, the lowest sensitivity, the steadiest hand", () => {
  const { hand, selector, offer } = startSelector();
  const exposed = (milliseconds: number, iso: number) =>
    frame({ sensorExposureTime: milliseconds * 1e6, sensorSensitivity: iso });
  const frames = [exposed(50, 100), exposed(10, 100), exposed(10, 100), exposed(10, 800), exposed(100, 50)];
  expect(offer(frames, 50)).toEqual(["frame 1 at 4"]);
  expect(selector.offerFrame(frame(), "moving")).toBeUndefined();
  hand.motionState = { flags: motionFlags.linearMovement, linear: 0.5, angular: 0 };
  selector.offerFrame(frame(), "moving");
  hand.motionState = { flags: 0, linear: 0, angular: 0 };
  vi.advanceTimersByTime(200);
  expect(selector.offerFrame(frame(), "still")).toMatchObject({ extra: "moving", score: 0.75 });
});

test.each([
  ["many frames don't wait", {}, 10, ["frame 0 at 8", "frame 9 at 18"]],
  ["two choices lie 100 ms apart", { maxWaitMs: 20 }, 30, ["frame 0 at 0", "frame 1 at 4", "frame 5 at 8"]],
  [
    "the first may come at once",
    { selectFirstImmediately: true },
    20,
    ["frame 0 at 0", "frame 1 at 9", "frame 10 at 18"],
  ],
])("%s", (_, settings, gap, chosen) => {
  const { offer, selector } = startSelector(settings);
  const frames = Array.from({ length: 19 }, () => frame());
  expect(offer(frames, gap).slice(0, chosen.length)).toEqual(chosen);
  selector.reset();
  expect(offer(frames, gap)[0]).toBe(chosen[0]);
});

test("shaken, unwanted and failing frames are left out", () => {
  const settings = { selectFirstImmediately: true, frameFilter: ({ width }: CameraFrame) => 4 / width > 1 };
  const { hand, selector, offer } = startSelector(settings);
  expect(offer([frame({ width: 8 })], 300)).toEqual([]);
  const broken = Object.defineProperty(frame(), "sensorExposureTime", {
    get: () => {
      throw new Error("closed");
    },
  });
  expect(offer([broken], 300)).toEqual([]);
  hand.motionState = { flags: motionFlags.fastRotation, linear: 0, angular: 2 };
  expect(offer([frame()], 300)).toEqual([]);
  expect(startSelector({ ...settings, motionLimit: 4 }).offer([frame()], 0)).toEqual(["frame 0 at 0"]);
  hand.motionState = { flags: 0, linear: 0, angular: 0 };
  expect(selector.offerFrame(frame(), "good")?.extra).toBe("good");
});
