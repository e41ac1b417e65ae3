import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Listeners } from "../../platform/listeners.ts";
import type { LocationData } from "../map-sdk/location-data.ts";
import { CustomPositioningController } from "./custom-positioning-controller.ts";
import { CarriedPhone } from "./test-sensors.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("one map at a time has the marker, which moves five times a second at most", async () => {
  const [phone, fixes] = [new CarriedPhone(), new Listeners<LocationData>()];
  const controller = new CustomPositioningController({ sensors: phone, amap: { nativeMapEvents: () => () => {} } });
  const calls: string[] = [];
  const map = (name: string) => async (method: string) => void calls.push(`${name} ${method}`);
  const fix = (timestamp: number) =>
    fixes.tell({
      lat: 31,
      lng: 120,
      accuracy: 5,
      altitude: 0,
      speed: 0,
      bearing: 0,
      timestamp,
      mode: "gps",
      gpsValid: true,
    });
  controller.stopComparisonPositioning();
  controller.startComparisonPositioning({ onLocation: fixes.add }, map("first"));
  for (let time = 0; time < 1000; time += 100) {
    fix(time);
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(calls).toEqual(Array.from({ length: 5 }, () => "first addFusionMarker"));
  controller.startComparisonPositioning({ onLocation: fixes.add }, map("second"));
  expect(calls.slice(5)).toEqual(["first removeFusionMarker", "second addFusionMarker"]);
  controller.stopComparisonPositioning();
  expect(calls.slice(7)).toEqual(["second removeFusionMarker"]);
  expect([fixes.size, phone.listeners]).toEqual([0, 0]);
});
