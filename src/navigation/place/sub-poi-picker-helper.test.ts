import { expect, test } from "vitest";
import type { PoiResult, SubPoi } from "../../positioning/map-sdk/poi-result.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { Whereabouts } from "../places/whereabouts.ts";
import { placeRoute } from "./place-route.ts";
import { SubPoiPickerHelper } from "./sub-poi-picker-helper.tsx";

const place: PoiResult = { id: "B1", name: "广场", type: "", address: "", location: { latitude: 31, longitude: 120 } };
const gates = ["南门", "北门"].map((name, i): SubPoi => ({ id: name, name, lat: 31 + i / 1000, lng: 120 }));

test("whoever goes back while the phone looks for them isn't asked for an entrance, and whoever presses twice is asked once", async () => {
  const pages = new PageStack("home");
  let found = () => {};
  const once = new Promise<undefined>((resolve) => (found = () => resolve(undefined)));
  const picker = new SubPoiPickerHelper(
    pages,
    { loadSubPlaces: async () => ({ subPois: gates }) },
    new Whereabouts({}, { getOnceLocation: () => once }),
  );
  void pages.open(placeRoute, { place });
  const left = picker.pick({ place }, gates);
  pages.back();
  const presses = [picker.pick({ place }, gates), picker.pick({ place }, gates)];
  found();
  expect(await left).toBeUndefined();
  await expect.poll(() => pages.top.name).toBe("SubPlaceSheet");
  pages.close(pages.top.id, gates[1]);
  expect((await Promise.all(presses)).map((chosen) => chosen?.name)).toEqual(["广场（北门）", undefined]);
  expect(pages.top.name).toBe("home");
});
