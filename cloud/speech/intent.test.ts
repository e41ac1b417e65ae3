import { expect, test } from "vitest";
import { openTown } from "../places/town.ts";
import { understand } from "./intent.ts";

const town = await openTown();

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
  ["去竹里站", routes("竹里站")],
  ["去兰汀银行", routes("兰汀银行")],
  ["兰汀", nearby("兰汀")],
  ["到家小馆", nearby("到家小馆")],
  ["最近的厕所在哪里", nearby("厕所")],
  ["带我去最近的厕所", nearby("厕所")],
  ["哪里有药店", nearby("药店")],
  ["厕所在哪", nearby("厕所")],
  ["我想买药", nearby("药店")],
  ["我想上厕所", nearby("厕所")],
  ["我饿了", nearby("餐厅")],
  ["带我回家", routes("家")],
  ["我要回家", routes("家")],
  ["嗯，去云渡广场", routes("云渡广场")],
  ["呃那个我想去云渡广场吧", routes("云渡广场")],
  ["去云渡广场，谢谢", routes("云渡广场")],
  ["麻烦您带我去一下云渡广场好吗？谢谢您。", routes("云渡广场")],
  ["到人民广场要多久", routes("人民广场")],
  ["去人民广场走路要多长时间", routes("人民广场", { journey_type: "walking" })],
  ["人民广场离这里多远", routes("人民广场")],
  ["送我去东门那边", routes("东门")],
  ["去三马路", routes("三马路")],
  ["这里是什么地方", here],
  ["到了吗", undefined],
  ["去过了", undefined],
  ["煮鸡蛋要多久", undefined],
  ["谢谢", undefined],
])("%s", (sentence, expected) => {
  const intent = understand(sentence, (said) => (said === "到家小馆" ? said : town.placeNamed(said)?.name));
  const call = intent.type === "function_call" ? intent.function_call : undefined;
  expect(call && { [call.name]: call.arguments }).toEqual(expected);
});
