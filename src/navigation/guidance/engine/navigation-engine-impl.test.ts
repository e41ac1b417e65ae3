import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MapEngine } from "../../../platform/map/engine/map-engine.ts";
import type { MapFile } from "../../../platform/map/engine/map-file.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { Journey, Segment } from "../journey/journey.ts";
import { describeWayCommand } from "../sentences/way-sentences.ts";
import { WayLine } from "../way/way-line.ts";
import { journeyOf, LedWalk } from "./led-walk-for-tests.ts";

const map = new MapEngine((await (await fetch("/map/town.json")).json()) as MapFile);
const at = (x: number, y: number) => map.projection.toLatLng([x, y]);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const walkTo = (x = -300, y = -240) =>
  new LedWalk(map, at(-560, -240), at(x, y), { passSecond: () => vi.advanceTimersByTimeAsync(1000) });

const typesOf = (walk: LedWalk) =>
  walk.told.map(({ command }) => command.type).filter((type) => type !== "stateUpdated" && type !== "stepChanged");
const stageOf = (walk: LedWalk) => walk.told.findLast(({ command }) => command.type === "stateUpdated")?.command.stage;

/** Whatever the phone goes on telling, nobody hears of it, and nothing has been left on. */
async function expectSilence(walk: LedWalk) {
  const before = walk.told.length;
  await walk.pass(20);
  expect(walk.told.slice(before)).toEqual([]);
  expect([walk.timers, walk.provider.isLocating, walk.provider.lastLocation?.mode]).toEqual([0, false, "gps"]);
}

test("a walk begins with its direction and ends with one arrival", async () => {
  const walk = walkTo();
  await walk.begin();
  await walk.pass(1000);
  const types = typesOf(walk);
  expect(types.slice(0, 2)).toEqual(["calibrationStart", "calibrationComplete"]);
  expect(types.filter((type) => type.endsWith("Arrived"))).toEqual(["journeyArrived"]);
  await walk.engine.stopNavigation();
  expect(walk.events).toEqual(["Navigation.Started", "Navigation.Arrived"]);
});

test.each<{ when: string; reach: (walk: LedWalk) => Promise<unknown>; stage: string | undefined; end?: string }>([
  { when: "before it has begun", reach: async () => {}, stage: "preparing" },
  { when: "while the phone is turned", reach: (walk) => walk.pass(3), stage: "calibrating" },
  { when: "on the way", reach: (walk) => walk.pass(40), stage: "navigating" },
  {
    when: "off the way",
    reach: async (walk) => {
      vi.spyOn(map, "routes").mockReturnValue([]);
      walk.path = new WayLine([walk.real, at(-560, -500)]);
      for (let i = 0; i < 100 && stageOf(walk) !== "rerouting"; i++) await walk.pass(1);
    },
    stage: "rerouting",
  },
  { when: "at the goal", reach: (walk) => walk.pass(1000), stage: "arrived", end: "Navigation.Arrived" },
])("ended $when, a journey leaves nothing behind", async ({ reach, stage, end = "Navigation.Stopped" }) => {
  const walk = walkTo();
  walk.phoneTurned = undefined;
  await walk.begin();
  await reach(walk);
  vi.restoreAllMocks();
  expect(stageOf(walk)).toBe(stage);
  await walk.engine.stopNavigation();
  await walk.engine.stopNavigation();
  await expectSilence(walk);
  expect(walk.events).toEqual(["Navigation.Started", end]);
});
