import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pause } from "../platform/waiting/pause.ts";
import { WishFollower } from "./wish-follower.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A lamp that takes 100 ms for each change and must not be touched meanwhile. */
function slowLamp(failing = 0) {
  const lamp = { isOn: false, inWork: 0, mostAtOnce: 0, changes: 0, failing };
  const follower = new WishFollower<"on" | "off">("off", {
    reach: async (wish) => {
      lamp.mostAtOnce = Math.max(lamp.mostAtOnce, ++lamp.inWork);
      await pause(100);
      lamp.inWork--;
      lamp.changes++;
      if (lamp.failing-- > 0) throw new Error("stuck");
      lamp.isOn = wish === "on";
    },
    pauseAfter: (failures) => (failures > 3 ? undefined : 500 * failures),
  });
  return { lamp, follower };
}

test("the last wish holds, however quickly they came, and one call runs at a time", async () => {
  const { lamp, follower } = slowLamp();
  for (const wish of ["on", "off", "on", "off", "on"] as const) {
    follower.want(wish);
    await vi.advanceTimersByTimeAsync(30);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(lamp).toMatchObject({ isOn: true, mostAtOnce: 1, inWork: 0 });
  expect(follower.isReached).toBe(true);
  const { changes } = lamp;
  follower.lost();
  await vi.advanceTimersByTimeAsync(1000);
  expect(lamp.changes).toBe(changes + 1);
});

test("failures are tried again after growing pauses, until they are too many or the wish changes", async () => {
  const { lamp, follower } = slowLamp(2);
  follower.want("on");
  await vi.advanceTimersByTimeAsync(100 + 500 + 100 + 1000);
  expect(lamp.isOn).toBe(false);
  await vi.advanceTimersByTimeAsync(100);
  expect(lamp.isOn).toBe(true);

  lamp.failing = 100;
  follower.want("off");
  const settled = expect(follower.settled()).rejects.toThrow("stuck");
  await vi.advanceTimersByTimeAsync(60_000);
  await settled;
  lamp.failing = 0;
  follower.want("off"); // asked for again
  await vi.advanceTimersByTimeAsync(100);
  expect(lamp.isOn).toBe(false);
});
