import { expect, test } from "vitest";
import type { NavigationTtsHelper } from "../guidance/navigation-tts-helper.ts";
import { IntentExecutor } from "./intent-executor.ts";

test("says where the user is now, not where they were", async () => {
  const said: string[] = [];
  const voice = { speakNavigationText: async (text: string) => void said.push(text) };
  const places = ["广东省深圳市南山区科苑路", "上海市黄浦区南京东路", ""];
  const map = { getOnceLocation: async () => ({ address: places.shift()! }) };
  const executor = new IntentExecutor(voice as unknown as NavigationTtsHelper, map);
  for (let count = 0; count < 3; count++) await executor.executeIntent({ type: "myLocation", params: {} });
  expect(said).toEqual(["您当前在南山区科苑路", "您当前在黄浦区南京东路", "无法获取当前位置"]);
});
