import { expect, test } from "vitest";
import { ShownPart } from "../../core/shown.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { Whereabouts } from "../places/whereabouts.ts";
import { SpokenWay } from "./spoken-way.ts";

const place: PoiResult = { id: "B1", name: "医院", type: "", address: "", location: { latitude: 31, longitude: 120 } };

test("whoever puts the phone away while a place is looked for is led there when they are back, unless they went elsewhere", async () => {
  const app = new ShownPart();
  const page = new ShownPart(app);
  app.set(true);
  page.set(true);
  const pages = new PageStack("home");
  const finding: (() => void)[] = [];
  const map = {
    searchInputTips: async () => [],
    searchPOI: () => new Promise<{ pois: PoiResult[] }>((resolve) => finding.push(() => resolve({ pois: [place] }))),
  };
  const neighbours = {
    map,
    api: { loadSubPlaces: async () => ({ subPois: [] }) },
    whereabouts: new Whereabouts({}, { getOnceLocation: async () => undefined }),
  } as unknown as ConstructorParameters<typeof SpokenWay>[0];
  const way = new SpokenWay(neighbours, { pages, app });
  const found: string[] = [];
  const lead = () =>
    way.lead(
      { destination: "医院" },
      {},
      { shown: page, say() {}, onFound: async (name) => found.push(name), onMissing() {} },
    );

  void lead();
  await expect.poll(() => finding.length).toBe(1);
  app.set(false);
  finding.splice(0).forEach((answer) => answer());
  await pause(50);
  expect(found).toEqual([]);
  app.set(true);
  await expect.poll(() => finding.length).toBe(1);
  finding.splice(0).forEach((answer) => answer());
  await expect.poll(() => found).toEqual(["医院"]);

  void lead();
  await expect.poll(() => finding.length).toBe(1);
  app.set(false);
  finding.splice(0).forEach((answer) => answer());
  await pause(50);
  page.set(false);
  app.set(true);
  page.set(true);
  await pause(50);
  expect(finding).toEqual([]);
});
