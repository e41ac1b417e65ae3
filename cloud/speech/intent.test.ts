import { expect, test } from "vitest";
import { understand } from "./intent.ts";

const routes = (destination: string, more = {}) => ({ calculate_routes: { destination, ...more } });
const nearby = (query: string) => ({ search_nearby: { query } });
const here = { get_current_location: {} };

test.each([
  ["导航去人民广场。", routes("人民广场")],
  ["去步行街吧", routes("步行街")],
  ["请带我去市图书馆", routes("市图书馆")],
  ["怎么去火车站？", routes("火车站")],
  ["人民医院怎么走", routes("人民医院")],
  ["我想走路去公园", routes("公园", { journey_type: "walking" })],
  ["坐地铁去虹桥站", routes("虹桥站", { journey_type: "transit" })],
  ["去地铁站", routes("地铁站")],
  ["从人民广场坐公交到外滩", routes("外滩", { origin: "人民广场", journey_type: "transit" })],
  ["从这里开车去机场怎么走", routes("机场", { journey_type: "driving" })],
  ["附近的药店", nearby("药店")],
  ["附近有没有厕所？", nearby("厕所")],
  ["帮我找一下附近的超市", nearby("超市")],
  ["找一下银行", nearby("银行")],
  ["我在哪儿", here],
  ["我现在在哪里？", here],
  ["去年天气怎么样", undefined],
  ["给我讲个笑话", undefined],
  ["竹里站。", nearby("竹里站")],
])("%s", (sentence, expected) => {
  const intent = understand(sentence, (name) => name === "竹里站");
  const call = intent.type === "function_call" ? intent.function_call : undefined;
  expect(call && { [call.name]: call.arguments }).toEqual(expected);
  if (intent.type === "reply") expect(intent.content).toContain(sentence);
});
