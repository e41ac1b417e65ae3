import { expect, test } from "vitest";
import type { NavigationTtsHelper } from "../cues/navigation-tts-helper.ts";
import { IntentExecutor, simplifyAddress } from "./intent-executor.ts";

test("says where the user is now, not where they were", async () => {
  const said: string[] = [];
  const voice = { speakNavigationText: async (text: string) => void said.push(text) };
  const places = ["广东省深圳市南山区科苑路", "上海市黄浦区南京东路", ""];
  const map = { getOnceLocation: async () => ({ address: places.shift()! }) };
  const executor = new IntentExecutor(voice as unknown as NavigationTtsHelper, map, { isUnderWay: false });
  for (let count = 0; count < 3; count++) await executor.executeIntent({ type: "myLocation", params: {} });
  expect(said).toEqual(["您当前在南山区科苑路", "您当前在黄浦区南京东路", "无法获取当前位置"]);
});

test.each([
  ["广东省深圳市南山区科苑路", "南山区科苑路"],
  ["江苏省苏州市昆山市前进中路", "昆山市前进中路"],
  ["广西壮族自治区南宁市民族大道", "民族大道"],
  ["南山区科苑路永辉超市旁", "南山区科苑路永辉超市旁"],
  ["深南大道市民中心", "深南大道市民中心"],
  [" 科苑路 ", "科苑路"],
  ["上海市", "上海市"],
])("of %s the user hears %s", (address, short) => {
  expect(simplifyAddress(address)).toBe(short);
});
