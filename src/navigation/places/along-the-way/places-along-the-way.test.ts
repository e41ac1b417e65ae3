import { expect, test, vi } from "vitest";
import { PlacesAlongTheWay } from "./places-along-the-way.ts";

test("places are named while the user is under way and wants it, and one page hands the way on to the next", async () => {
  vi.useFakeTimers();
  let enablePoiBroadcast = false;
  let changed = () => {};
  const calls: string[] = [];
  const places = new PlacesAlongTheWay({
    broadcast: {
      startPoiAnnouncements: () => void calls.push("start"),
      stopPoiAnnouncements: async () => void calls.push("stop"),
    },
    config: {
      getConfigDomain: () => ({ enablePoiBroadcast }) as never,
      watchConfigDomain: (_, listener) => {
        changed = listener as () => void;
        return () => {};
      },
    },
    hasScreenReader: () => false,
  });
  const set = (isOn: boolean) => {
    enablePoiBroadcast = isOn;
    changed();
  };
  const after = async () => {
    await vi.advanceTimersByTimeAsync(1000);
    return calls.splice(0);
  };
  set(true);
  expect(await after()).toEqual([]);
  const endTab = places.travel();
  expect(await after()).toEqual(["start"]);
  endTab();
  const endWalk = places.travel();
  expect(await after()).not.toContain("stop");
  set(false);
  expect(await after()).toEqual(["stop"]);
  set(true);
  endWalk();
  await vi.advanceTimersByTimeAsync(1000);
  expect(calls.at(-1)).not.toBe("start");
  vi.useRealTimers();
});
