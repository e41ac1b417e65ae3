import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Listeners } from "../../platform/listeners.ts";
import type { PressureSample } from "../../platform/phone/motion-sensors.ts";
import { BarometerService } from "./barometer-service.ts";
import { ElevatorDetectionService } from "./elevator-detection-service.ts";
import { FloorCalculationService } from "./floor-calculation-service.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const samples = new Listeners<PressureSample>();
const sensors = { barometer: (_: number, listener: (sample: PressureSample) => void) => samples.add(listener) };

test("a phone has a barometer when it sends a sample within five seconds", async () => {
  const silent = new BarometerService(sensors);
  const answer = silent.checkAvailability();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await answer).toBe(false);
  expect(await silent.checkAvailability()).toBe(false);

  const works = new BarometerService(sensors);
  const found = works.checkAvailability();
  samples.tell({ hectopascal: 1013, time: 0 });
  expect(await found).toBe(true);
  expect(samples.size).toBe(0);

  works.start();
  works.start();
  expect(samples.size).toBe(1);
  samples.tell({ hectopascal: 1012, time: 0 });
  expect(works.lastPressure).toBe(1012);
  // Perhaps that of another floor by now.
  vi.advanceTimersByTime(3000);
  expect(works.lastPressure).toBeUndefined();
  works.stop();
  expect(samples.size).toBe(0);
});

test.each([
  { rate: -0.02, seconds: 9, heard: ["up"] },
  { rate: -0.0199, seconds: 9, heard: [] },
  { rate: 0.1, seconds: 3, heard: ["down"] },
])("a pressure that changes by $rate hPa a second for $seconds seconds", ({ rate, seconds, heard }) => {
  const pressures = new Listeners<number>();
  const service = new ElevatorDetectionService();
  const motions: (string | undefined)[] = [];
  service.onMotion((motion) => motions.push(motion?.direction));
  service.start(pressures.add);
  let pressure = 1013;
  const pass = (time: number, change: number) => {
    for (let second = 0; second < time; second++) {
      pressures.tell(pressure);
      pressure += change;
      vi.advanceTimersByTime(1000);
    }
  };
  pass(seconds + 1, rate);
  expect(motions).toEqual(heard);
  pass(12, 0);
  expect(motions).toEqual(heard.length > 0 ? [...heard, undefined] : []);
});

test("a floor holds until another is clearly nearer", () => {
  const service = new FloorCalculationService();
  const floors = [
    { label: "1", pressure: 1010 },
    { label: "2", pressure: 1009.7 },
  ];
  expect(service.estimate(1012)).toBeUndefined();
  service.setReference("1", 1012);
  expect(service.estimate(900)).toEqual({ label: "1", pressure: 900 });
  service.setAdjustedCalibrations(floors, "1", 1012);
  expect(service.estimate(1011.83)?.label).toBe("1");
  expect(service.estimate(1011.82)?.label).toBe("2");
  service.resetAdjusted();
  expect(service.estimate(1012)?.label).toBe("1");
});
