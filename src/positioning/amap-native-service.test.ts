import { expect, onTestFinished, test } from "vitest";
import { setPrintHook } from "../core/print.ts";
import { MethodChannels, type NativeMethods, PlatformError } from "../platform/channels.ts";
import { AmapNativeService } from "./amap-native-service.ts";

/** A map SDK that answers as the test says, and the lines that were printed. */
function start(methods: NativeMethods) {
  const channels = new MethodChannels();
  const calls: [method: string, args: unknown][] = [];
  const kept = Object.entries(methods).map(([name, method]) => {
    return [name, (args: never) => (calls.push([name, args]), method(args))];
  });
  channels.provide("amap_native", Object.fromEntries(kept) as NativeMethods);
  const log: string[] = [];
  const previous = setPrintHook((line) => log.push(line));
  onTestFinished(() => void setPrintHook(previous));
  return { amap: new AmapNativeService(channels, "0".repeat(32)), calls, log, channels };
}
const fail = () => {
  throw new PlatformError("1900", "broken", { errorCode: 1900 });
};
const here = { latitude: 31.2, longitude: 120.12 };

test("initialisation is tried again until it has worked, and then no more", async () => {
  const answers = [fail, () => null, () => true];
  const { amap, calls, log } = start({ initialize: () => answers.shift()!() });
  expect([await amap.initialise(), await amap.initialise(), await amap.initialise()]).toEqual([false, false, true]);
  expect(await amap.initialise()).toBe(true);
  expect(calls).toHaveLength(3);
  expect(log.at(-1)).toBe("AmapNativeService: 已初始化，跳过");
});

test("searches send what is known, read what comes, and bring nothing after a failure", async () => {
  const place = { id: "1", name: "南栀药房", latitude: 31.2, longitude: 120.1, distance: 12.7, openTimeToday: 5 };
  const { amap, calls } = start({
    searchPOI: () => ({ pois: [place, { subPois: [{ id: "2", latitude: 1 }] }], count: 41 }),
    searchInputTips: () => [{ latitude: "31" }],
    searchNearby: () => ({}),
    searchPoiById: () => null,
  });
  const page = await amap.searchPOI("药房", { latitude: 31, page: 3 });
  expect(calls[0]).toEqual(["searchPOI", { keyword: "药房", city: null, page: 3, pageSize: 20 }]);
  expect(page).toMatchObject({ count: 41, page: 3, pageSize: 20 });
  expect(page.pois[0]).toMatchObject({ distance: 12, type: "", location: { latitude: 31.2, longitude: 120.1 } });
  expect([page.pois[0]!.openTimeToday, page.pois[0]!.subPois]).toEqual([undefined, undefined]);
  expect(page.pois[1]!.subPois).toMatchObject([{ id: "2", name: "", lat: 1, lng: 0 }]);

  expect(await amap.searchInputTips("药房")).toEqual([]);
  expect(await amap.searchNearby("", here, 500.9, "")).toEqual([]);
  expect(calls.at(-1)).toEqual(["searchNearby", { keyword: "", ...here, radius: 500 }]);
  expect(await amap.searchPoiById("1")).toBeUndefined();
  expect(await amap.searchPoiWithSubPois("药房")).toBeUndefined();
});

test("a location keeps what it says, and nothing that is empty", async () => {
  const roadinters = [{ distance: 30, firstName: "溪桥大道", direction: "东" }, {}];
  const replies = [
    { ...here, timestamp: 5.9, address: "", city: 755, roadinters },
    { ...here, roadinters: [] },
    { ...here, accuracy: "8" },
  ];
  const { amap, log } = start({ getOnceLocation: () => replies.shift(), disableBackgroundLocation: fail });
  expect(await amap.getOnceLocation()).toMatchObject({
    lat: 31.2,
    lng: 120.12,
    speed: 0,
    timestamp: 5,
    address: undefined,
    city: "755",
    roadinters: [
      { distance: 30, firstName: "溪桥大道", secondName: "" },
      { distance: 0, firstName: "", secondName: "" },
    ],
    mode: "gps",
    gpsValid: true,
  });
  expect((await amap.getOnceLocation())!.roadinters).toBeUndefined();
  expect(await amap.getOnceLocation()).toBeUndefined();
  expect(log.at(-1)).toMatch(/^获取定位失败: /);
  await expect(amap.disableBackgroundLocation()).rejects.toThrow("broken");
});

test("the compass runs while somebody uses it, and all who start it learn whether it does", async () => {
  const outcomes: (() => unknown)[] = [];
  const { amap, calls } = start({ startCompassUpdates: () => outcomes.shift()!(), stopCompassUpdates: () => true });
  const names = () => calls.splice(0).map(([name]) => name);

  outcomes.push(() => true);
  await Promise.all([amap.startCompassUpdates(), amap.startCompassUpdates(), amap.startCompassUpdates()]);
  for (let i = 0; i < 4; i++) expect(await amap.stopCompassUpdates()).toBe(true);
  expect(names()).toEqual(["startCompassUpdates", "stopCompassUpdates"]);

  // The second one doesn't take a start for done that fails.
  outcomes.push(() => Promise.reject(new Error("no compass")));
  expect(await Promise.all([amap.startCompassUpdates(), amap.startCompassUpdates()])).toEqual([false, false]);
  outcomes.push(() => false);
  expect(await amap.startCompassUpdates()).toBe(false);
  outcomes.push(() => true);
  expect(await amap.startCompassUpdates()).toBe(true);
  expect(names()).toHaveLength(3);
  await amap.stopCompassUpdates();
  expect(names()).toEqual([]);
  await amap.stopCompassUpdates();
  expect(names()).toEqual(["stopCompassUpdates"]);
});

const request = { destinationName: "南栀药房", destination: here, origin: here, destPoiId: "", originPoiId: "7" };
const step = (fields: object) => ({ orientation: "东", distance: 40, road: "溪桥大道", ...fields });

test("each step says what to do at its end", async () => {
  const texts: [steps: object[], first: string][] = [
    [[{ action: "右转" }, { road: "无名道路" }], "向东沿溪桥大道直行40米后，右转"],
    [[{ action: "向左前方" }, { road: "兰舟街" }], "向东沿溪桥大道直行40米后，向左前方直行进入兰舟街"],
    [[{}, { action: "过马路" }], "向东沿溪桥大道直行40米后，过马路"],
    [[{}, {}], "向东沿溪桥大道直行40米后"],
    [[{}, { action: "左转" }], "向东沿溪桥大道直行40米后，左转进入溪桥大道"],
    [[{ action: "人行横道" }, { orientation: "北" }], "向东沿溪桥大道直行40米后，人行横道，向北直行"],
    [[{ action: "到达目的地" }, {}], "向东沿溪桥大道直行40米后，到达目的地"],
    [[{ orientation: "", road: null }], "向前直行40米"],
  ];
  const { amap } = start({
    calculateWalkingRoute: () => ({ routes: texts.map(([steps]) => ({ steps: steps.map(step) })) }),
  });
  const routes = await amap.calculateWalkingRoutes(request);
  expect(routes.map(({ steps }) => steps[0]!.displayInstruction)).toEqual(texts.map(([, first]) => first));
  expect(routes.map(({ label }) => label).slice(0, 2)).toEqual(["推荐", undefined]);
});

test("ways are read in both forms; one that can't be read discards them all", async () => {
  const polyline = [here, null];
  const replies: unknown[] = [
    { routes: [], distance: 90, trafficLightCount: -1, steps: [step({ polyline }), step({ polyline: [here] })] },
    { routes: [{ distance: 1 }, { distance: "2" }] },
    null,
  ];
  const { amap, calls, log } = start({ calculateWalkingRoute: () => (replies.length > 0 ? replies.shift() : fail()) });
  const [route] = await amap.calculateWalkingRoutes(request);
  expect(route).toMatchObject({ distance: 90, trafficLightCount: 0, originName: "我的位置", destination: "南栀药房" });
  expect(route!.polyline).toEqual([here, { latitude: 0, longitude: 0 }, here]);
  expect(calls[0]![1]).toMatchObject({ originPoiId: "7", isOriginCurrentLocation: false });
  expect(calls[0]![1]).not.toHaveProperty("destPoiId");
  for (let i = 0; i < 3; i++) expect(await amap.calculateWalkingRoutes(request)).toEqual([]);
  expect(log).toContain(
    "AmapNativeService: 计算路线失败 - code=1900 errorCode=1900 destPoiId= originPoiId=7 message=broken",
  );
});
