import { expect, test } from "vitest";
import { poiCategories, togglePoiCategory } from "./poi-categories.ts";

const all = poiCategories.map(({ codes }) => codes as string);
const without = (code: string) => all.filter((other) => other !== code);
const [food, shops] = ["050000", "060000"];

test.each([
  ["from all kinds one is taken out", "all", [], food, "whitelist", without(food)],
  ["what was chosen before counts no more after all", "all", [shops], food, "whitelist", without(food)],
  ["the last one that was missing makes them all", "whitelist", without(food), food, "all", [...without(food), food]],
  ["without any nothing is named", "whitelist", [food], food, "whitelist", []],
  ["an unknown kind stays", "whitelist", ["1", ...without(food)], food, "whitelist", ["1", ...without(food), food]],
] as const)("%s", (_, poiTypeFilterMode, poiBroadcastTypes, pressed, mode, types) => {
  const choice = togglePoiCategory({ poiTypeFilterMode, poiBroadcastTypes }, pressed);
  expect(choice).toEqual({ poiTypeFilterMode: mode, poiBroadcastTypes: types });
});
