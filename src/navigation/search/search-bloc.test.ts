import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { alwaysShown } from "../../core/shown.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { SpeechEndListener } from "../../speech/output/device-speech-synthesizer.ts";
import { failedSearch } from "../../positioning/amap-native-service.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { NavigationTtsHelper } from "../cues/navigation-tts-helper.ts";
import type { NavigationDataService } from "../places/navigation-data-service.ts";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import type { VisitedPlace } from "../places/search-history-item.ts";
import { Whereabouts } from "../places/whereabouts.ts";
import { SearchBloc } from "./search-bloc.ts";
import type { SearchSettings } from "../page-routes/search-route.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const here = { lat: 31, lng: 120, city: "望澜市", timestamp: 0, mode: "gps" } as LocationData;
const place = (keyword: string, number: number): PoiResult => ({
  id: `${keyword}${number}`,
  name: `${keyword}${number}`,
  type: "",
  address: "",
  location: { latitude: 31 + number / 1000, longitude: 120 + keyword.charCodeAt(0) / 1e7 },
});
const places = (keyword: string, from: number, count: number) =>
  Array.from({ length: count }, (_, i) => place(keyword, from + i));

type Phone = {
  settings?: SearchSettings;
  /** How long an answer takes; none ends in a failure. */
  delay?: () => number | undefined;
  count?: number;
  visited?: VisitedPlace[];
  isLost?: boolean;
};

function start({ settings = {}, delay = () => 10, count = 8, visited = [], isLost = false }: Phone = {}) {
  const asked: string[] = [];
  const answer = async <T>(question: string, value: T) => {
    asked.push(question);
    const time = delay();
    await pause(time ?? 100);
    if (time === undefined) throw new Error("no answer");
    return value;
  };
  const said: string[] = [];
  const endings: SpeechEndListener[] = [];
  const voice = {
    speakNavigationText: async (text: string, _: string, __: string, ended: SpeechEndListener) => {
      said.push(text);
      endings.push(ended);
    },
    releaseNavigationTts: () => {},
  } as unknown as NavigationTtsHelper;
  const data = {
    onFavorites: () => () => {},
    onHistory: () => () => {},
    loadSearchHistory: async () => [],
    loadFavoritePlaces: async () => [],
    recentHistoryPlaces: async () => visited,
    clearSearchHistory: async () => false,
  } as unknown as NavigationDataService;
  const bloc = new SearchBloc(settings, {
    map: {
      // The bridge to the map never throws.
      searchInputTips: (keyword) => answer(keyword, places(keyword, 1, count)).catch(() => failedSearch),
      searchPOI: async (keyword, { page = 1 } = {}) => {
        const pois = await answer(`${keyword} ${page}`, places(keyword, (page - 1) * 20 + 1, page < 3 ? 20 : 4));
        return { pois, count: 44, page, pageSize: 20 };
      },
      searchNearby: (keyword) =>
        answer(`around ${keyword}`, places(keyword, 1, count).toReversed()).catch(() => failedSearch),
      reGeocodeWithCachedLocation: async () => undefined,
    },
    data,
    whereabouts: new Whereabouts(
      { here: isLost ? undefined : here },
      { getOnceLocation: () => (isLost ? new Promise(() => {}) : Promise.resolve(here)) },
    ),
    createVoice: () => voice,
    shown: alwaysShown,
  });
  bloc.open();
  const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  const heard = () => endings.splice(0).forEach((end) => end(false, "heard"));
  const names = () => bloc.state.results.map(({ name }) => name);
  return { bloc, asked, said, heard, wait, names };
}

test("a word is looked for once, after a pause, and not while it is still letters", async () => {
  const { bloc, asked, wait, names } = start();
  for (const text of ["c", "ce", "ce'suo"]) {
    bloc.add({ type: "queryChanged", text, isComposing: true });
    await wait(1000);
  }
  expect([asked, bloc.state.isInputPending]).toEqual([[], true]);
  bloc.add({ type: "queryChanged", text: "厕" });
  await wait(200);
  bloc.add({ type: "queryChanged", text: "厕所 " });
  await wait(320);
  expect([asked, names()[0], bloc.state.landing]).toEqual([["厕所"], "厕所1", undefined]);
});

test("Enter leads to the first place of the text in the box, never to an older answer", async () => {
  const { bloc, asked, wait } = start();
  bloc.add({ type: "submitted", keyword: "药店" });
  await wait(20);
  expect(bloc.state.landing?.place?.name).toBe("药店1");
  bloc.add({ type: "queryChanged", text: "医院" });
  await wait(100);
  bloc.add({ type: "submitted", keyword: "医院" });
  expect(bloc.state.landing).toBeUndefined();
  await wait(20);
  expect(bloc.state.landing?.place?.name).toBe("医院1");
  bloc.add({ type: "submitted", keyword: "医院" });
  expect(bloc.state.landing?.place?.name).toBe("医院1");
  await wait(1000);
  expect(asked).toEqual(["药店", "医院"]);
});

test("opened with a keyword, the count is heard before the reader goes to the first place", async () => {
  const { bloc, said, heard, wait } = start({ settings: { initialKeyword: "银行" } });
  await wait(500);
  expect([said, bloc.state.results.length, bloc.state.landing]).toEqual([["找到多个地点"], 8, undefined]);
  heard();
  await wait(1);
  expect(bloc.state.landing?.place?.name).toBe("银行1");

  for (const [count, sentence] of [
    [5, "找到5个地点"],
    [0, "没有找到地点"],
  ] as const) {
    const other = start({ settings: { initialKeyword: "银行" }, count });
    await other.wait(500);
    expect([other.said, other.bloc.state.news]).toEqual([[sentence], undefined]);
  }
});

test("what finds nothing says so, and so does a failure and a search around an unknown place", async () => {
  const empty = start({ count: 0 });
  empty.bloc.add({ type: "nearbyRequested", keyword: "厕所" });
  await empty.wait(20);
  expect(empty.bloc.state).toMatchObject({ isLoading: false, news: { text: "未找到相关地点" }, landing: {} });

  const failing = start({ delay: () => undefined });
  failing.bloc.add({ type: "nearbyRequested", keyword: "厕所" });
  await failing.wait(200);
  expect(failing.bloc.state).toMatchObject({ isLoading: false, news: { text: "搜索失败，请重试" } });

  const lost = start({ isLost: true });
  lost.bloc.add({ type: "nearbyRequested", keyword: "厕所" });
  await lost.wait(11_000);
  expect(lost.bloc.state.errorMessage).toBe("无法获取当前位置");
});

test("around the user the nearest come first; elsewhere what was seen within 30 days", async () => {
  const day = 24 * 3600_000;
  const seen = (number: number, days: number): VisitedPlace => {
    const { name, location } = place("银行", number);
    return { query: "", poiName: name, ...location, searchedAt: new Date(Date.now() - days * day) };
  };
  const { bloc, wait, names } = start({ visited: [seen(3, 29), seen(2, 31)], count: 4 });
  bloc.add({ type: "submitted", keyword: "银行" });
  await wait(20);
  expect(names()).toEqual(["银行3", "银行1", "银行2", "银行4"]);
  bloc.add({ type: "nearbyRequested", keyword: "银行" });
  await wait(20);
  expect(names()).toEqual(["银行1", "银行2", "银行3", "银行4"]);
});

test("further places follow those that were heard, and the reader goes to the first of them", async () => {
  const { bloc, wait, names } = start();
  bloc.add({ type: "submitted", keyword: "银行" });
  await wait(20);
  bloc.add({ type: "loadMoreRequested" });
  bloc.add({ type: "loadMoreRequested" });
  await wait(20);
  expect([names().length, new Set(names()).size, bloc.state.landing?.place?.name]).toEqual([20, 20, "银行9"]);
  for (let i = 0; i < 3; i++) {
    bloc.add({ type: "loadMoreRequested" });
    await wait(50);
  }
  expect([names().length, bloc.state.hasMore]).toEqual([44, false]);
});

test("a history that couldn't be cleared is still there, and that is said", async () => {
  const { bloc, wait } = start();
  bloc.add({ type: "historyCleared" });
  await wait(200);
  expect(bloc.state.news).toEqual({ text: "清空失败，请重试" });
});

test("in whatever order answers come, the list answers the box once it rests", async () => {
  const random = randomFrom(101);
  const upTo = (most: number) => Math.floor(random() * most);
  const delay = () => (random() < 0.15 ? undefined : upTo(3000));
  const { bloc, wait, names } = start({ delay });
  const words = ["银行", "药店", "厕所", "医院"];
  let box = "";
  let rests = 0;
  for (let step = 0; step < 600; step++) {
    const kind = upTo(6);
    const word = words[upTo(words.length)]!;
    if (kind === 0) bloc.add({ type: "cleared" });
    else if (kind === 1) bloc.add({ type: "queryChanged", text: word });
    else if (kind === 2) bloc.add({ type: "submitted", keyword: word });
    else if (kind === 3) bloc.add({ type: "nearbyRequested", keyword: word });
    else bloc.add({ type: "loadMoreRequested" });
    if (kind === 0) box = "";
    else if (kind < 4) box = word;
    await wait(random() < 0.2 ? 60_000 : upTo(1500));
    const { isLoading, isInputPending, isLoadingMore, errorMessage, landing, query } = bloc.state;
    if (landing?.place) expect(landing.place.name).toContain(box);
    if (isLoading || isInputPending || isLoadingMore) continue;
    rests++;
    expect(query).toBe(box);
    if (errorMessage) continue;
    expect(names().filter((name) => !box || !name.startsWith(box))).toEqual([]);
    expect(new Set(names()).size).toBe(names().length);
  }
  expect(rests).toBeGreaterThan(100);
  await wait(60_000);
  expect(bloc.state).toMatchObject({ isLoading: false, isInputPending: false, isLoadingMore: false });
});
