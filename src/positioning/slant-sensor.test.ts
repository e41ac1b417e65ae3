import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SimulatedMotionSensors } from "../platform/simulated/simulated-motion-sensors.ts";
import { SlantSensor } from "./slant-sensor.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What a phone feels at rest points up: to the right of the screen is x, to its top y, out of it z. */
test.each([
  ["upright", { x: 0, y: 9.8, z: 0 }, 0],
  ["turned to the left, so that all stands turned to the right", { x: 3.35, y: 9.21, z: 0 }, 20],
  ["turned to the right and looking down a little", { x: -3, y: 8, z: 4.8 }, -20.6],
  ["turned to the left, where the pull counts the other way round", { x: -3.35, y: -9.21, z: 0 }, 20],
  ["on its side", { x: 9.8, y: 0, z: 0 }, 0],
  ["flat on a table", { x: 0.3, y: 0.2, z: 9.8 }, 0],
])("a phone %s", (_, acceleration, degrees) => {
  const sensors = new SimulatedMotionSensors();
  sensors.setAcceleration(acceleration);
  const slant = new SlantSensor(sensors).follow();
  expect(slant.degrees).toBe(0);
  vi.advanceTimersByTime(100);
  expect(slant.degrees).toBeCloseTo(degrees, 0);
  slant.stop();
  expect(vi.getTimerCount()).toBe(0);
  // What it felt long ago says nothing of now.
  vi.advanceTimersByTime(1000);
  expect(slant.degrees).toBe(0);
});
