import { expect, test } from "vitest";
import { Projection } from "../geometry.ts";
import type { MapFile, PlaceRecord } from "../map-file.ts";
import { PlaceSearch } from "./place-search.ts";

function searchAmong(...places: PlaceRecord[]) {
  return new PlaceSearch({ places, area: {} } as MapFile, new Projection({ latitude: 31, longitude: 120 }));
}

test("a kind of place is known in wide letters, too", () => {
  const search = searchAmong(["东门自助银行", "160300", 0, 0], ["西门书店", "061200", 100, 0]);
  for (const text of ["atm", "ＡＴＭ"]) expect(search.find(text).map(({ name }) => name)).toEqual(["东门自助银行"]);
});
