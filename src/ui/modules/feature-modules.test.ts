import { afterEach, expect, test, vi } from "vitest";
import type { FeatureModule, FeatureSurroundings } from "./feature-module.ts";
import { FeatureModules } from "./feature-modules.ts";

afterEach(() => void vi.useRealTimers());

test("what has something to do before anybody comes to it is opened as soon as its script can be had", async () => {
  vi.useFakeTimers();
  const open = vi.fn(() => ({}));
  const load = vi.fn(async () => ({ open })).mockRejectedValueOnce(new Error("offline"));
  const reminders: FeatureModule = { name: "reminders", wakeKey: "reminder", load };
  const modules = new FeatureModules([reminders], {} as FeatureSurroundings);
  await modules.wake({ has: async () => true });
  expect(open).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(open).toHaveBeenCalledOnce();
});
