import { expect, test } from "vitest";
import type { CameraFrame } from "../../platform/camera.ts";
import { motionFlags } from "../../positioning/motion-state.ts";
import { ImageSelector } from "./image-selector.ts";

const still = { flags: 0, linear: 0, angular: 0 };

function startSelector(settings: ConstructorParameters<typeof ImageSelector>[2] = {}) {
  const hand = { motionState: still, isStableLongEnough: false };
  /** The frames that are still to be given back. */
  const kept = new Set<number>();
  const gone = new Set<number>();
  const frames = {
    keep: async (id: number) => {
      if (gone.has(id)) return undefined;
      kept.add(id);
      return () => void kept.delete(id);
    },
  };
  const selector = new ImageSelector<string>(hand, frames, settings);
  let time = 1_000_000;
  let lastId = 0;
  /** Offers frames `gap` ms apart and gives the names of those that were chosen, each with its place. */
  const offer = async (shown: readonly Partial<CameraFrame>[], gap: number) => {
    const chosen: string[] = [];
    for (const [place, one] of shown.entries()) {
      const frame = { id: ++lastId, time, width: 2, height: 2, measures: {}, ...one };
      const found = await selector.offerFrame(frame, `frame ${place}`);
      time += gap;
      if (!found) continue;
      expect([...kept]).toEqual([found.frame.id]);
      found.giveBack();
      chosen.push(`${found.extra} at ${place}`);
    }
    return chosen;
  };
  const pass = (milliseconds: number) => (time += milliseconds);
  return { hand, selector, offer, pass, kept, gone };
}

const exposed = (milliseconds: number, iso: number) => ({
  sensorExposureTime: milliseconds * 1e6,
  sensorSensitivity: iso,
});

test("the best frame of each while is chosen: the shortest exposure, the lowest sensitivity, the steadiest hand", async () => {
  const { hand, selector, offer } = startSelector();
  const frames = [exposed(50, 100), exposed(10, 100), exposed(10, 100), exposed(10, 800), exposed(100, 50)];
  expect(await offer(frames, 50)).toEqual(["frame 1 at 4"]);
  hand.motionState = { flags: motionFlags.linearMovement, linear: 0.5, angular: 0 };
  expect(await offer([{}, {}], 100)).toEqual([]);
  hand.motionState = still;
  expect(await offer([{}], 0)).toEqual(["frame 0 at 0"]);
  selector.reset();
});

test("what was seen long ago is never given out as new, and none of it stays behind", async () => {
  const { hand, offer, pass, kept, selector } = startSelector();
  expect(await offer([exposed(1, 50)], 33)).toEqual([]);
  hand.motionState = { flags: motionFlags.fastRotation, linear: 0, angular: 2 };
  expect(await offer([{}, {}], 33)).toEqual([]);
  pass(20_000);
  hand.motionState = still;
  // The worse frame is the true one.
  expect(await offer([exposed(100, 3200)], 33)).toEqual(["frame 0 at 0"]);
  await offer([{}, exposed(1, 50)], 33);
  expect(kept.size).toBe(1);
  selector.reset();
  expect(kept.size).toBe(0);
});

test("a frame that has gone before it could be kept is no candidate", async () => {
  const { offer, gone } = startSelector();
  gone.add(2);
  expect(await offer([exposed(50, 100), exposed(1, 50), exposed(100, 100)], 100)).toEqual(["frame 0 at 2"]);
});

test.each([
  ["many frames don't wait", {}, 10, ["frame 0 at 8", "frame 9 at 18"]],
  ["two choices lie 100 ms apart", { maxWaitMs: 20 }, 30, ["frame 0 at 0", "frame 3 at 4", "frame 7 at 8"]],
  [
    "the first may come at once",
    { selectFirstImmediately: true },
    20,
    ["frame 0 at 0", "frame 1 at 9", "frame 10 at 18"],
  ],
])("%s", async (_, settings, gap, chosen) => {
  const { offer, selector } = startSelector(settings);
  const frames = Array.from({ length: 19 }, () => ({}));
  expect((await offer(frames, gap)).slice(0, chosen.length)).toEqual(chosen);
  selector.reset();
  expect((await offer(frames, gap))[0]).toBe(chosen[0]);
});

test("shaken, unwanted and failing frames are left out", async () => {
  const settings = { selectFirstImmediately: true, frameFilter: ({ width }: CameraFrame) => 4 / width > 1 };
  const { hand, offer } = startSelector(settings);
  expect(await offer([{ width: 8 }], 300)).toEqual([]);
  const broken = new Proxy({ width: 2 } as CameraFrame, {
    get: (frame, name) => {
      if (name === "sensorExposureTime") throw new Error("closed");
      return frame[name as keyof CameraFrame];
    },
  });
  expect(await startSelector(settings).selector.offerFrame(broken, "broken")).toBeUndefined();
  hand.motionState = { flags: motionFlags.fastRotation, linear: 0, angular: 2 };
  expect(await offer([{}], 300)).toEqual([]);
  expect(await startSelector({ ...settings, motionLimit: 4 }).offer([{}], 0)).toEqual(["frame 0 at 0"]);
  hand.motionState = still;
  expect(await offer([{}], 0)).toEqual(["frame 0 at 0"]);
});
