import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PlatformError, type MethodChannels } from "../../platform/channels.ts";
import type { MotionSample } from "../../platform/phone/motion-sensors.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { AppInFront } from "../app-in-front.ts";
import { ShakeShortcutTriggerService } from "./shake-shortcut-trigger-service.ts";
import { ShortcutManager } from "./shortcut-manager.ts";
import { ShortcutRegistry, type ShortcutTrigger } from "./shortcut-registry.ts";
import { VolumeShortcutTriggerService } from "./volume-shortcut-trigger-service.ts";

async function setUp() {
  const phone = await createTestPhone();
  const app = new AppInFront(phone.platform.system);
  const registry = new ShortcutRegistry();
  const manager = new ShortcutManager(registry);
  const heard: string[] = [];
  const push = (name: string, trigger: ShortcutTrigger) =>
    registry.pushShortcutHandler(() => void heard.push(name), trigger);
  return {
    phone,
    app,
    registry,
    manager,
    heard,
    push,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a volume key goes to whoever wanted it last, and else to the volume", async () => {
  const { phone, app, registry, manager, heard, push } = await setUp();
  const channels = phone.platform.channels as MethodChannels;
  const policies: unknown[] = [];
  let isRefused = false;
  channels.provide("com.kestrova.app/volume_key_control", {
    setConsumeSystemVolumeKeys: ({ consumeVolumeUp, consumeVolumeDown }: Record<string, boolean>) => {
      if (isRefused) throw new PlatformError("BUSY", "busy");
      policies.push([consumeVolumeUp, consumeVolumeDown]);
    },
  });
  await new VolumeShortcutTriggerService(manager, registry, app, channels).start();
  const settled = () => vi.advanceTimersByTimeAsync(0);

  const first = push("first", "volumeUp");
  const second = push("second", "volumeUp");
  await settled();
  phone.pressVolumeKey("up");
  second.release();
  second.release();
  phone.pressVolumeKey("up");
  expect(heard).toEqual(["second", "first"]);

  isRefused = true;
  push("down", "volumeDown");
  await settled();
  isRefused = false;
  phone.toBackground();
  await settled();
  phone.pressVolumeKey("up");
  phone.toForeground();
  await settled();
  phone.pressVolumeKey("up");
  vi.advanceTimersByTime(800);
  phone.pressVolumeKey("down");
  expect(heard).toEqual(["second", "first", "down"]);

  first.release();
  await settled();
  expect(policies).toEqual([
    [false, false],
    [true, false],
    [true, true],
    [false, true],
  ]);
});

test("a shake counts once in two seconds, and not from the background", async () => {
  const { phone, app, manager, heard, push } = await setUp();
  let tell = (_sample: MotionSample) => {};
  const sensors = {
    ...phone.platform.motionSensors,
    accelerometer: (_period: number, listener: typeof tell) => {
      tell = listener;
      return () => (tell = () => {});
    },
  };
  push("shake", "shake");
  new ShakeShortcutTriggerService(manager, app, sensors).start();
  const move = (g: number, milliseconds: number) => {
    for (let passed = 0; passed < milliseconds; passed += 200) {
      vi.advanceTimersByTime(200);
      tell({ x: 0, y: 0, z: g * 9.80665, time: Date.now() });
    }
  };
  move(1, 5000);
  move(5.5, 200); // a knock does not lift the mean of five samples far enough
  move(1, 1000);
  expect(heard).toEqual([]);
  move(1, 3000);
  move(3.6, 1800);
  move(1, 3000);
  expect(heard).toEqual(["shake"]);
  move(3.6, 1800);
  expect(heard).toEqual(["shake", "shake"]);
  phone.toBackground();
  move(3.6, 6000);
  expect(heard).toHaveLength(2);
});
