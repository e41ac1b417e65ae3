import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MapEngine } from "../engine/map-engine.ts";
import type { MapFile } from "../engine/map-file.ts";
import type { WalkingPhone } from "../walk/walking-phone.ts";
import { faultsIn, type Report, reportsNamed, someSpot, walkThrough } from "./test-walk.ts";
import { WalkGuide } from "./walk-guide.ts";
import { randomFrom } from "../../numbers/test-random.ts";

const engine = new MapEngine((await (await fetch("/map/town.json")).json()) as MapFile);
const at = (x: number, y: number) => engine.projection.toLatLng([x, y]);
const setTime = (time: number) => void vi.setSystemTime(time);

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

const everyWalk = ["onCalculateRouteSuccess", "onNaviStarted", "onGpsSignalUpdate"];
const seldom = (reports: readonly Report[]) =>
  reports.filter(({ name }) => !/LocationUpdate|InfoUpdate|Sound/.test(name)).map(({ name }) => name);

test.each<{ who: string; mishap: (second: number, phone: WalkingPhone) => unknown; also: string[] }>([
  { who: "who keeps to the way", mishap: () => {}, also: [] },
  {
    who: "who strays by 40 m",
    mishap: (second, phone) => second === 60 && phone.stray(40),
    also: ["onYawDetected", "onCalculateRouteSuccess"],
  },
  {
    who: "who turns back and thinks better of it",
    mishap: (second, phone) => (second === 60 || second === 80) && phone.turnBack(),
    also: [],
  },
  {
    who: "who loses the satellites",
    mishap: (second, phone) => (phone.hasSatellites = second < 50 || second > 75),
    also: ["onGpsSignalUpdate", "onGpsSignalUpdate"],
  },
  { who: "whose positions drift by 15 m", mishap: (_, phone) => (phone.drift = 15), also: [] },
])("between any two places $who hears nothing wrong, and arrives once", async ({ mishap, also }) => {
  const random = randomFrom(2026);
  for (let i = 0; i < 6; i++) {
    const walk = { from: someSpot(engine, random), to: someSpot(engine, random), mishap };
    const { reports } = await walkThrough(engine, setTime, walk);
    expect(faultsIn(reports)).toEqual([]);
    expect(seldom(reports)).toEqual([...everyWalk, ...also, "onArrivedDestination"]);
  }
});

test("who starts in a yard 40 m from the street is led out of it", async () => {
  const from = at(-700, -250);
  const { reports } = await walkThrough(engine, setTime, { from, to: at(-300, -240) });
  const [start] = reportsNamed(reports, "onCalculateRouteSuccess");
  expect(start!.values.polyline[0]!.lat).toBeCloseTo(from.latitude, 6);
  expect(faultsIn(reports)).toEqual([]);
  expect(reportsNamed(reports, "onYawDetected")).toEqual([]);
});

test("stairs and lifts are told 25 m ahead, once, and as soon as sounds are allowed again", async () => {
  // Over the street: up by a lift, over the bridge, down by another one.
  const { reports } = await walkThrough(engine, setTime, { from: at(-320, 60), to: at(-200, 60) });
  const told = reportsNamed(reports, "onPlayNaviSound").map(({ values }) => values.text);
  expect(told.filter((text) => /阶梯|扶梯|电梯/.test(text) && !text.includes("离开"))).toEqual([
    "前方电梯",
    "前方电梯",
  ]);

  const heard: string[] = [];
  const guide = new WalkGuide((name, values) => {
    if (name === "onPlayNaviSound") heard.push((values as { text: string }).text);
  });
  guide.isMuted = true;
  guide.follow(engine.routes(at(-320, 60), at(-200, 60))[0]);
  for (let second = 0; second < 20; second++) guide.second(undefined);
  expect(heard).toEqual([]);
  guide.readAloud();
  guide.isMuted = false;
  guide.second(undefined);
  guide.second({ ...at(-320, 60), accuracy: 200 });
  expect(heard).toEqual([expect.stringContaining("手机卫星定位信号"), heard[0]]);
});

test("nobody has arrived before the street in front of the goal is crossed", () => {
  const link = (from: number, to: number, formWay: number) => ({
    length: to - from,
    roadName: "",
    hasTrafficLight: false,
    formWay,
    width: 0,
    coordinates: [at(0, from), at(0, to)].map(({ latitude, longitude }) => ({ lat: latitude, lng: longitude })),
  });
  const [route] = engine.routes(at(-320, 60), at(-200, 60));
  const step = { ...route!.steps[0]!, links: [link(0, 40, 0), link(40, 55, 2), link(55, 60, 0)] };
  let arrivedAt: number | undefined;
  let metres = 0;
  const guide = new WalkGuide((name) => {
    if (name === "onArrivedDestination") arrivedAt = metres;
  });
  guide.follow({ ...route!, steps: [step] });
  for (; metres < 90 && !guide.isOver; metres++) {
    guide.second({ ...at(0, Math.min(60, metres)), accuracy: 14, speed: metres < 60 ? 1 : 0, bearing: 0 });
  }
  expect(arrivedAt).toBeGreaterThan(52);
});
