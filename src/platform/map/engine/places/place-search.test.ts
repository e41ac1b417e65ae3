import { afterEach, expect, test, vi } from "vitest";
import { Projection } from "../geometry.ts";
import type { MapFile, PlaceRecord } from "../map-file.ts";
import { PlaceSearch } from "./place-search.ts";

afterEach(() => void vi.useRealTimers());

function searchAmong(...places: PlaceRecord[]) {
  return new PlaceSearch({ places, area: {} } as MapFile, new Projection({ latitude: 31, longitude: 120 }));
}

test("a kind of place is known in wide letters, too", () => {
  const search = searchAmong(["东门自助银行", "160300", 0, 0], ["西门书店", "061200", 100, 0]);
  for (const text of ["atm", "ＡＴＭ"]) expect(search.find(text).map(({ name }) => name)).toEqual(["东门自助银行"]);
});

test("a door's hours are those of the town's day, whatever day the phone shows", () => {
  const search = searchAmong(["东门书店", "061200", 0, 0, { hours: "Mo off; Tu-Su 09:00-17:00" }]);
  vi.useFakeTimers({ now: new Date("2026-05-04T01:00+08:00") });
  expect(search.first("东门书店")?.openTimeToday).toBe("休息");
});
