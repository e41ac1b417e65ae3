import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setPrintHook } from "../core/print.ts";
import { SimulatedMotionSensors } from "../platform/simulated/simulated-motion-sensors.ts";
import { MotionManager } from "./motion-manager.ts";

const gravity = 9.80665;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  setPrintHook(undefined);
});

function startManager() {
  const lines: string[] = [];
  setPrintHook((line) => lines.push(line.replace("MotionManager: ", "")));
  const sensors = new SimulatedMotionSensors();
  const motion = new MotionManager(sensors);
  const move = (linear: number, angular = 0) => {
    sensors.setAcceleration({ x: linear, y: 0, z: gravity });
    sensors.setRotation({ x: 0, y: angular, z: 0 });
  };
  const heard = (part: string) => lines.filter((line) => line.includes(part)).length;
  return { motion, sensors, lines, move, heard };
}

test("a phone held still long enough is ready for a picture, and one jolt begins anew", () => {
  const { motion, move, heard } = startManager();
  motion.configureStabilityHistory();
  motion.startMotionMonitoring();
  vi.advanceTimersByTime(40);
  expect(motion.describeStabilityStatus()).toBe("稳定中 (0/600ms)");
  vi.advanceTimersByTime(500);
  expect(motion.isStableLongEnough).toBe(false);
  vi.advanceTimersByTime(200);
  expect(motion).toMatchObject({ isDeviceStill: true, isStableLongEnough: true });
  expect(motion.describeStabilityStatus()).toBe("完全稳定，可拍照");
  expect(heard("设备达到持续稳定状态")).toBe(1);

  move(0.9);
  vi.advanceTimersByTime(200);
  expect(motion).toMatchObject({ isDeviceStill: false, isStableLongEnough: false });
  expect(motion.describeStabilityStatus()).toBe("设备移动中: 线性抖动");
  expect(heard("稳定状态被打断")).toBe(1);
  move(0);
  vi.advanceTimersByTime(300);
  motion.setStableDurationRequirement(100);
  expect(motion.isStableLongEnough).toBe(true);
  motion.stopMotionMonitoring();
});

test.each([
  [0.2, 0.4, 0, "稳定"],
  [0.5, 0, 1, "线性移动"],
  [0.9, 0, 2, "线性抖动"],
  [0, 1.2, 8, "快速旋转"],
  [0.5, 0.7, 5, "线性移动 + 旋转"],
])("%d m/s² and %d rad/s are the flags %i: %s", (linear, angular, flags, description) => {
  const { motion, move, lines } = startManager();
  motion.startMotionMonitoring();
  move(linear, angular);
  vi.advanceTimersByTime(200);
  expect(motion.motionState).toEqual({ flags, linear: expect.closeTo(linear), angular });
  if (flags !== 0) expect(lines.at(-1)).toContain(`flags: ${flags}, description: "${description}"`);
  motion.stopMotionMonitoring();
});

test("flags that flicker make one line", () => {
  const { motion, move, heard } = startManager();
  motion.startMotionMonitoring();
  for (const linear of [0.5, 0, 0.5, 0, 0.5]) {
    move(linear);
    vi.advanceTimersByTime(40);
  }
  vi.advanceTimersByTime(200);
  expect(heard("运动状态变化")).toBe(1);
  motion.stopMotionMonitoring();
});

test("the sensors run once for all, until the last one has left", () => {
  const { motion, move, heard } = startManager();
  const [reading, exploring] = [{}, {}];
  motion.startMotionMonitoring(reading);
  motion.startMotionMonitoring(exploring);
  expect(vi.getTimerCount()).toBe(2);
  motion.stopMotionMonitoring(reading);
  motion.stopMotionMonitoring(reading);
  move(0.9);
  vi.advanceTimersByTime(40);
  expect(motion.isDeviceStill).toBe(false);
  motion.stopMotionMonitoring(exploring);
  // The next user doesn't start with how the phone was moved before.
  expect(motion.isDeviceStill).toBe(true);
  expect(vi.getTimerCount()).toBe(0);
  expect([heard("开始监测"), heard("停止监测")]).toEqual([1, 1]);
});

test("a phone without such a sensor says so within a second", async () => {
  const { motion, sensors } = startManager();
  const there = motion.checkUserAccelerometer();
  await vi.advanceTimersByTimeAsync(20);
  expect(await there).toBe(true);
  sensors.linearAcceleration = () => () => {};
  const missing = motion.checkUserAccelerometer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await missing).toBe(false);
});
