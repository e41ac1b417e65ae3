import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HttpClientError, type HttpClient, type HttpRequestOptions } from "../../core/cloud/http-client.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { AmapNativeService, WalkingRouteRequest } from "../../positioning/amap-native-service.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { readRouteInfo } from "../../positioning/map-sdk/route-info.ts";
import { NavigationApiService } from "../places/navigation-api-service.ts";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import { Whereabouts } from "../places/whereabouts.ts";
import { transitStrategies, type TransitStrategy } from "../routes/transit-route.ts";
import { RouteConfirmBloc } from "./route-confirm-bloc.ts";
import type { WayWish } from "../page-routes/route-confirm-route.ts";
import { shownRoutes, type RouteConfirmEvent } from "./route-confirm-state.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const place = (name: string, step: number): PoiResult => ({
  id: name,
  name,
  type: "",
  address: "",
  city: "望澜市",
  citycode: "0999",
  location: { latitude: 31 + step / 100, longitude: 120 },
});
const [square, station, park] = [place("广场", 1), place("车站", 2), place("公园", 3)];
const pair = ({ latitude, longitude }: LatLng) => `${longitude.toFixed(6)},${latitude.toFixed(6)}`;
const here = { lat: 31, lng: 120, city: "望澜市", citycode: "0999", timestamp: 0, mode: "gps" } as LocationData;

type Answer = "none" | "refused" | "offline" | "late" | number;

/** Both planners name each route after what they were asked. */
function open(
  wish: Partial<WayWish> = {},
  answer: (planner: "walks" | "transits") => Answer = () => 100,
  phone: { here?: LocationData } = { here },
) {
  const after = async (planner: "walks" | "transits") => {
    const given = answer(planner);
    if (given === "late") return new Promise<never>(() => {});
    await pause(typeof given === "number" ? given : 50);
    return given;
  };
  const map = {
    calculateWalkingRoutes: async (request: WalkingRouteRequest) => {
      if (typeof (await after("walks")) !== "number") return [];
      const ends = { originLocation: request.origin, originName: "", destinationLocation: request.destination };
      return [0, 1].map((i) => readRouteInfo({ distance: 500 }, { ...ends, destination: request.destinationName }, i));
    },
    reGeocodeWithCoordinate: async () => here,
    calculateSimpleWalkingRoute: async () => ({ distance: 300, duration: 240 }),
  } as unknown as AmapNativeService;
  const http = {
    get: async (_: string, { query }: HttpRequestOptions) => {
      const given = await after("transits");
      if (given === "offline") throw new HttpClientError("connectionError", "no network", "");
      if (given === "refused") return { status: 200, data: { code: 1003012, message: "" } };
      const { origin, destination, strategy } = query!;
      const stop = { name: "站", location: "120.001,31.001" };
      const name = `${origin} ${destination} ${strategy}`;
      const line = { name, via_num: 2, departure_stop: stop, arrival_stop: stop };
      const transits = given === "none" ? [] : [1, 2].map((id) => ({ id, segments: [{ bus: { buslines: [line] } }] }));
      return { status: 200, data: { code: 0, data: { route: { transits } } } };
    },
  } as unknown as HttpClient;
  const whereabouts = new Whereabouts(phone, { getOnceLocation: async () => phone.here });
  const bloc = new RouteConfirmBloc(
    { place: square, ...wish },
    { map, api: new NavigationApiService(http, map), whereabouts },
  );
  const told: string[] = [];
  bloc.subscribe(({ news }) => news && told.at(-1) !== news.text && told.push(news.text));
  bloc.open();
  return { bloc, phone, told, wait: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds) };
}

test("once it rests, every route leads from the start to the end above it, as it is wanted, and is the one set out on", async () => {
  const random = randomFrom(31);
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)]!;
  const strategies = Object.keys(transitStrategies) as TransitStrategy[];
  const answers: readonly Answer[] = [1, 50, 300, 900, 2500, "none", "refused", "offline", "late"];
  const { bloc, phone, wait } = open({}, () => pick(answers));
  const somewhere = () => pick([square, station, park]);
  const events: readonly (() => RouteConfirmEvent)[] = [
    () => ({ type: "originChanged", place: somewhere() }),
    () => ({ type: "destinationChanged", place: somewhere() }),
    () => ({ type: "endpointsSwapped" }),
    () => ({ type: "modeChosen", mode: pick(["walking", "transit"]) }),
    () => ({ type: "preferenceChosen", preference: pick(strategies) }),
    () => ({ type: "routeSelected", index: 1 }),
    () => ({ type: "retried" }),
  ];
  let shown = 0;
  let checked = { walking: 0, transit: 0 };
  for (let round = 0; round < 150; round++) {
    for (let i = 0; i < 1 + random() * 5; i++) {
      if (random() < 0.1) phone.here = { ...here, lat: 31 + random() / 100 };
      bloc.add(pick(events)());
      await wait(random() < 0.5 ? 0 : random() * 1200);
      // Also while it works, nothing old is shown.
      shown += checkRoutes(bloc);
    }
    await wait(30_000);
    const { isLoading, error, count } = shownRoutes(bloc.state);
    expect([isLoading, error === undefined]).toEqual([false, count > 0]);
    if (checkRoutes(bloc) > 0) checked[bloc.state.travelMode]++;
  }
  expect(shown).toBeGreaterThan(100);
  expect(Math.min(checked.walking, checked.transit)).toBeGreaterThan(15);
});

function checkRoutes({ state, journey }: RouteConfirmBloc) {
  const { originPoi, destinationPoi, travelMode, transitPreference, routes, transitRoutes } = state;
  const end = destinationPoi.location;
  const isStart = (at: LatLng) => !originPoi || pair(at) === pair(originPoi.location);
  for (const { originLocation, destinationLocation } of routes) {
    expect([isStart(originLocation), destinationLocation]).toEqual([true, end]);
  }
  for (const { segments } of transitRoutes) {
    const ride = segments.find((segment) => segment.mode !== "walking")!;
    const start = originPoi ? pair(originPoi.location) : pair(state.transitStart!);
    expect(ride.lineName).toBe(`${start} ${pair(end)} ${transitStrategies[transitPreference].number}`);
  }
  const { count } = shownRoutes(state);
  if (count === 0) expect(journey).toBeUndefined();
  else {
    expect(journey).toMatchObject({ type: travelMode, destination: end, destinationName: destinationPoi.name });
    expect(isStart(journey!.origin)).toBe(true);
    if (travelMode === "walking") expect(journey!.routeIndex).toBe(state.selectedRouteIndex);
  }
  return count;
}

test("whatever goes wrong is told once, in the words that fit it", async () => {
  const noTransit = "没有找到当前可到达目的地的公交地铁";
  const tooLate = "公交路线规划超时，请检查网络后重试";
  const tooFar = "目的地距离太远，无法规划步行路线";
  const cases: readonly [WayWish["journeyType"], Answer, string][] = [
    ["transit", "none", noTransit],
    ["transit", "refused", noTransit],
    ["transit", "offline", tooLate],
    ["transit", "late", tooLate],
    ["walking", "none", tooFar],
    ["walking", "late", tooFar],
  ];
  for (const [journeyType, answer, sentence] of cases) {
    const { bloc, told, wait } = open({ journeyType: journeyType! }, () => answer);
    await wait(11_000);
    expect([answer, shownRoutes(bloc.state).error, told]).toEqual([answer, sentence, [sentence]]);
    bloc.close();
  }
});

test("whoever goes to the other tab hears that there are routes, also when they came long ago", async () => {
  const { bloc, wait } = open();
  const heard = new Set<object>();
  bloc.subscribe(({ news }) => news && heard.add(news));
  await wait(500);
  for (const [i, mode] of (["transit", "walking", "transit"] as const).entries()) {
    bloc.add({ type: "modeChosen", mode });
    await wait(500);
    expect(heard.size).toBe(i + 1);
  }
});

test("without a position it says so, in both tabs, and a chosen start still leads on", async () => {
  const { bloc, told, wait } = open({}, undefined, {});
  await wait(200);
  bloc.add({ type: "modeChosen", mode: "transit" });
  await wait(200);
  bloc.add({ type: "originChanged", place: station });
  await wait(1000);
  expect(told).toEqual(["无法获取当前位置", "无法获取起点位置", "请选择到广场的路线"]);
  expect(bloc.state.transitRoutes).toHaveLength(2);
});

test("the own position is the same start for 50 metres, and after a swap a place that stays", async () => {
  let asked = 0;
  const { bloc, phone, wait } = open({}, (planner) => {
    if (planner === "transits") asked++;
    return 10;
  });
  const lookAtTransits = async () => {
    bloc.add({ type: "modeChosen", mode: "walking" });
    bloc.add({ type: "modeChosen", mode: "transit" });
    await wait(100);
    return asked;
  };
  expect(await lookAtTransits()).toBe(1);
  phone.here = { ...here, lat: 31.0004 };
  expect(await lookAtTransits()).toBe(1);
  phone.here = { ...here, lat: 31.001 };
  expect(await lookAtTransits()).toBe(2);
  bloc.add({ type: "endpointsSwapped" });
  await wait(100);
  const { originPoi, destinationPoi } = bloc.state;
  expect([originPoi, destinationPoi.name, destinationPoi.location.latitude]).toEqual([square, "我的位置", 31.001]);
  expect(bloc.journey?.path.segments.at(-1)).toMatchObject({ destinationName: "我的位置", destinationId: undefined });
});
