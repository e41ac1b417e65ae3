import { expect, test, vi } from "vitest";
import { SteadyTimers } from "./steady-timers.ts";

test("each timer runs until it is stopped, whatever the page's own timers do", async () => {
  const timers = new SteadyTimers();
  const counts = { quick: 0, slow: 0 };
  const stopQuick = timers.repeat(10, () => counts.quick++);
  const stopSlow = timers.repeat(30, () => counts.slow++);
  await vi.waitFor(() => expect(counts.slow).toBeGreaterThan(1), 10_000);
  stopQuick();
  const { quick, slow } = counts;
  await vi.waitFor(() => expect(counts.slow).toBeGreaterThan(slow + 1), 10_000);
  expect(counts.quick).toBe(quick);
  stopSlow();
  stopSlow();
  const stopNext = timers.repeat(10, () => counts.quick++);
  await vi.waitFor(() => expect(counts.quick).toBeGreaterThan(quick), 10_000);
  stopNext();
});
