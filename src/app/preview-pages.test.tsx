import { expect, test } from "vitest";
import { journeyFromRouteInfo } from "../navigation/guidance/journey/walking-journey.ts";
import { RouteOverviewMapView } from "../navigation/preview/map/route-overview-map-view.tsx";
import { previewPages } from "../navigation/open-preview.tsx";
import { routePreviewRoute, segmentMapRoute } from "../navigation/preview/preview-route.ts";
import { pageRoute } from "../core/page-route.ts";
import { pause } from "../platform/waiting/pause.ts";
import { NativeMapOperations } from "../ui/map/native-map-operations.ts";
import { showPages } from "../ui/pages/test-pages.tsx";
import { startTestApp, until } from "./test-app.ts";

const overviewRoute = pageRoute("/overview");

async function showPreviews() {
  const { phone, get, registry, spoken, findWay } = await startTestApp();
  const { latitude, longitude } = phone.walker.position;
  const ends = { origin: { latitude, longitude }, destination: { latitude: latitude + 0.003, longitude } };
  const route = await findWay({ ...ends, destinationName: "东门" });
  const journey = journeyFromRouteInfo(route);
  const listeners = new Set<unknown>();
  const listen = (hear: unknown) => {
    listeners.add(hear);
    return () => void listeners.delete(hear);
  };
  const services = {
    maps: new NativeMapOperations(phone.platform.channels),
    provider: { here: undefined, onLocation: listen },
    compass: { heading: 0, onHeading: listen },
  };
  const Overview = () => (
    <div style={{ height: 400 }}>
      <RouteOverviewMapView services={services} legs={journey.path.segments} endTitle="东门" onPlaceAsked={() => {}} />
    </div>
  );
  const previews = previewPages({ get, registry, platform: phone.platform });
  const table = Object.fromEntries(previews.map(({ name, Page }) => [name, Page]));
  const { pages } = await showPages({ "/": () => null, ...table, [overviewRoute.name]: Overview }, { phone });
  const segment = journey.path.segments[0]!;
  const opened = [
    () => pages.open(routePreviewRoute, { route, journey }),
    () => pages.open(segmentMapRoute, { segment, startsAtOrigin: true, fromName: "" }),
    () => pages.open(overviewRoute),
  ] as const;
  return { phone, pages, spoken, listeners, opened };
}

test("pages that are opened and left, at whatever moment, leave no map, no listener and no failed call behind", async () => {
  const { phone, pages, listeners, opened } = await showPreviews();
  for (let i = 0; i < 24; i++) {
    void opened[i % 3]!();
    // At whatever moment, and at times with a map for certain.
    await (i % 4 === 3 ? until(() => phone.maps.ids.length > 0) : pause((i * 97) % 900));
    pages.popToFirst();
    await until(() => pages.entries.length === 1);
  }
  void opened[2]();
  await until(() => listeners.size === 2);
  pages.popToFirst();
  await until(() => phone.maps.ids.length === 0);
  expect(listeners.size).toBe(0);
  expect(phone.log.filter((line) => /(添加|绘制|调整|设置).*失败/.test(line))).toEqual([]);
});

test("who asks where they are hears it there, and not on the next page", async () => {
  const { phone, pages, spoken, opened } = await showPreviews();
  const ask = async () => {
    void opened[1]();
    await until(() => document.querySelector("[data-phase=standing] [aria-label=我的位置]") !== null);
    document.querySelector<HTMLElement>("[aria-label=我的位置]")!.click();
  };
  const isTold = () => spoken().some((text) => text.startsWith("当前位于"));
  phone.setScreenReader(true);
  await ask();
  pages.popToFirst();
  await pause(1500);
  expect(isTold()).toBe(false);
  await ask();
  await until(isTold);
});
