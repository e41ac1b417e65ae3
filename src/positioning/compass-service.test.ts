import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultNavigationConfig } from "../core/configuration/navigation-config.ts";
import { MethodChannels, type NativeMethods } from "../platform/channels.ts";
import { AmapNativeService } from "./amap-native-service.ts";
import { directionText } from "./compass-name.ts";
import { CompassService } from "./compass-service.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(methods: NativeMethods = {}) {
  const channels = new MethodChannels();
  const calls: string[] = [];
  const answers = { startCompassUpdates: () => true, stopCompassUpdates: () => true, ...methods } as NativeMethods;
  const kept = Object.entries(answers).map(([name, answer]) => {
    return [name, (args: never) => (calls.push(name), answer(args))];
  });
  channels.provide("amap_native", Object.fromEntries(kept) as NativeMethods);
  let send: (event: unknown) => void = () => {};
  channels.provideEvents("amap_native_events", (way) => ((send = way), () => (send = () => {})));
  const said: string[] = [];
  const voice = {
    announceCompassHeading: async (heading: number, withDegrees: boolean) =>
      void said.push(directionText(heading, withDegrees)),
    stopNavigationSpeech: async () => {},
  };
  const config = { getConfigDomain: () => defaultNavigationConfig } as never;
  const compass = new CompassService(new AmapNativeService(channels, ""), config, () => voice);
  const turn = async (...headings: number[]) => {
    for (const magneticHeading of headings) send({ type: "heading", magneticHeading });
    await vi.advanceTimersByTimeAsync(250);
  };
  return { compass, calls, said, turn };
}

test("each turn is said once, as the direction in which the user looks by then", async () => {
  const { compass, said, turn } = start({ getCompassHeading: () => ({ magneticHeading: 359.8 }) });
  compass.setCompassTravelActive(true);
  await turn(0);
  expect([said, compass.describeHeading()]).toEqual([[], "北0度"]);
  await compass.toggleCompass();
  await turn(0);
  expect([said, compass.describeHeading()]).toEqual([["北0度"], ""]);
  await turn(20, 5, 340);
  await turn(30, 60, 89);
  await turn(90);
  expect(said).toEqual(["北0度", "东89度"]);

  await compass.toggleCompass();
  await turn(180);
  await compass.toggleCompass(true);
  await turn(358);
  await turn(300);
  expect(said.slice(2)).toEqual(["西北300度"]);
  // Off with the page, and silent.
  await turn(200);
  compass.setCompassTravelActive(false);
  said.length = 0;
  await turn(90);
  expect([said, compass.heading, compass.isEnabled]).toEqual([[], undefined, true]);
});

test("the word changes seldom for somebody who stands between two", async () => {
  const { compass, turn } = start();
  const words: (string | undefined)[] = [];
  compass.onChange(() => words.push(compass.word));
  compass.setCompassNavigationActive(true);
  await turn(10, 22, 24, 21, 26, 28, 21, 18, 17, 359, 333, 332);
  expect(words).toEqual(["北", "东北", "北", "西北"]);
});

test("the compass runs as the last wish says, with a phone that is slow or refuses", async () => {
  const outcomes = [false, true];
  const slowly = () => new Promise((resolve) => setTimeout(() => resolve(outcomes.shift() ?? true), 300));
  const { compass, calls } = start({ startCompassUpdates: slowly });
  compass.setCompassTravelActive(true);
  compass.setCompassNavigationActive(true);
  compass.setCompassTravelActive(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(calls).toEqual(["startCompassUpdates", "stopCompassUpdates", "startCompassUpdates"]);
  compass.setCompassNavigationActive(false);
  compass.setCompassTravelActive(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(calls).toHaveLength(3);
  compass.setCompassTravelActive(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(calls.slice(3)).toEqual(["stopCompassUpdates"]);
});
