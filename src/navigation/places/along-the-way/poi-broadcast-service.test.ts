import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultNavigationConfig, type NavigationConfig } from "../../../core/configuration/navigation-config.ts";
import { Listeners } from "../../../platform/listeners.ts";
import { repeatOnPage } from "../../../platform/workers/steady-timers.ts";
import { isOfNow } from "../../../positioning/counts-as-here.ts";
import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../../positioning/map-sdk/poi-result.ts";
import { place, type Metres } from "../../guidance/way/test-way.ts";
import { PoiBroadcastService } from "./poi-broadcast-service.ts";
import { poiTypePasses } from "./poi-categories.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const poi = (name: string, at: Metres, type = "050101"): PoiResult => ({
  id: name,
  name,
  type,
  address: "",
  location: place(at),
});

/** Somebody on the street, with a voice that takes three seconds a name. */
function setUp(places: readonly PoiResult[], settings: Partial<NavigationConfig> = {}) {
  const locations = new Listeners<LocationData>();
  const heard: string[] = [];
  const searched: number[] = [];
  const config = { ...defaultNavigationConfig, enablePoiBroadcast: true, ...settings };
  let north = 0;
  let compassUsers = 0;
  let last: LocationData | undefined;
  const service = new PoiBroadcastService({
    amap: {
      searchNearby: async () => {
        searched.push(north);
        return places;
      },
      startCompassUpdates: async () => ++compassUsers > 0,
      stopCompassUpdates: async () => --compassUsers === 0,
      nativeMapEvents: () => () => {},
    },
    provider: {
      onLocation: locations.add,
      get here() {
        return last && isOfNow(last) ? last : undefined;
      },
    },
    config: { getConfigDomain: () => config as never },
    createVoice: () => ({
      speakWhatHolds: (_, textNow, __, ended) => {
        const text = textNow();
        if (text) heard.push(text);
        setTimeout(() => ended?.(false, "heard"), 3000);
      },
      stopNavigationSpeech: async () => {},
    }),
    repeat: repeatOnPage,
  });
  const walk = async (to: number, isLed = true, bearing = 0) => {
    const step = Math.sign(to - north);
    for (; north !== to; north += step) {
      const { latitude: lat, longitude: lng } = place([0, north]);
      const at = { lat, lng, accuracy: 5, altitude: 0, speed: 1, bearing, timestamp: Date.now(), gpsValid: true };
      const routeAttached = { lat, lng, bearing: 0, speed: 1, road: "", timestamp: new Date() };
      last = isLed ? { ...at, mode: "navigation", routeAttached } : { ...at, mode: "gps" };
      locations.tell(last);
      await vi.advanceTimersByTimeAsync(1000);
    }
    return heard.splice(0);
  };
  return { service, walk, heard, searched, compassUsers: () => compassUsers };
}

test("places are named one after the other, while one passes them, and again only after one has gone away", async () => {
  const places = [poi("面馆", [6, 40]), poi("药店", [-5, 41]), poi("书店", [6, 42]), poi("远处", [30, 40])];
  const { service, walk, searched } = setUp(places);
  service.startPoiAnnouncements();
  expect(await walk(31)).toEqual([]);
  expect(await walk(60)).toEqual(["面馆，右", "药店，左", "书店，右"]);
  expect(searched).toHaveLength(2);
  expect(await walk(35)).toEqual([]);
  await walk(100);
  expect(await walk(30)).toEqual(["书店，左", "药店，右", "面馆，左"]);
  await service.stopPoiAnnouncements();
});

test("what has fallen behind before its turn came isn't named", async () => {
  const row = Array.from({ length: 12 }, (_, i) => poi(`店${i}`, [5, 40]));
  const { service, walk } = setUp(row);
  service.startPoiAnnouncements();
  expect((await walk(80)).length).toBeLessThan(5);
});

test("nothing is said during a ride, also when they were switched on in it, nor after the stop", async () => {
  const { service, walk, compassUsers } = setUp([poi("面馆", [6, 10]), poi("药店", [6, 60])]);
  service.pauseRouteBroadcast();
  service.startPoiAnnouncements();
  expect([service.poiBroadcastStatus, await walk(30)]).toEqual(["paused", []]);
  service.resumePoiAnnouncements();
  expect(await walk(70)).toEqual(["药店，右"]);
  await service.stopPoiAnnouncements();
  expect([service.poiBroadcastStatus, await walk(0), compassUsers()]).toEqual(["stopped", [], 0]);
});

test("who isn't led hears of what is near in any direction; who wants to hear of nothing hears nothing", async () => {
  const behind = [poi("面馆", [0, -10])];
  const free = setUp(behind);
  free.service.startPoiAnnouncements();
  expect(await free.walk(5, false)).toEqual(["旁边有面馆"]);
  const west = setUp([poi("书店", [0, 8])]);
  west.service.startPoiAnnouncements();
  expect(await west.walk(2, false, 270)).toEqual(["书店，右"]);
  const quiet = setUp(behind, { poiTypeFilterMode: "whitelist", poiBroadcastTypes: [] });
  quiet.service.startPoiAnnouncements();
  expect([await quiet.walk(5, false), quiet.searched]).toEqual([[], []]);
});

test.each([
  ["050000", "050101", true],
  ["050100", "050101", true],
  ["050100", "050201", false],
  ["050101", "050102", false],
  ["010000|020000", "020300", true],
  [undefined, "150700", true],
  [undefined, "210000", false],
])("the kind %s lets %s through: %s", (code, type, passes) => {
  const choice = { poiTypeFilterMode: code ? "whitelist" : "all", poiBroadcastTypes: code ? [code] : [] } as const;
  expect(poiTypePasses(choice, type)).toBe(passes);
});

test("who rides on without satellites hears no more of the places where they were last known", async () => {
  const names = ["药店", "书店", "面馆", "茶楼", "银行", "花店"];
  const { service, walk, heard } = setUp(names.map((name, i) => poi(name, [3, i])));
  service.startPoiAnnouncements();
  await walk(1, false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(heard.length).toBeLessThan(names.length - 1);
});
