import { expect, test } from "vitest";
import { LightWatch } from "./light-watch.ts";
import { green, red, type TrafficLight } from "./traffic-light.ts";

const darkPicture = (width: number, height: number) => ({ rgba: new Uint8Array(width * height * 4), width, height });
const nearGreen: TrafficLight = { x: 500, y: 300, width: 50, height: 50, label: green, prob: 0.98 };
const order = (time: number) => ({ time, strategy: "fullOnly" }) as const;

test("a red lamp that one picture misses is looked for as long as it is told, also far from a green one", async () => {
  const farRed: TrafficLight = { ...nearGreen, x: 200, y: 1500, label: red };
  let found = [nearGreen, farRed];
  const watch = new LightWatch(async () => found);
  const picture = darkPicture(1080, 1920);
  const modes: string[] = [];
  for (const time of [0, 400, 800, 1200, 1600, 2000, 2400]) {
    modes.push((await watch.look(picture, order(time), () => {})).mode);
    found = [nearGreen];
  }
  expect(modes).toEqual(["full", "full", "full", "full", "full", "full", "roi"]);
});

test("what only the first look takes for a red lamp holds the green one beside it back", async () => {
  const smallRed: TrafficLight = { ...nearGreen, x: 400, width: 18, height: 18, label: red, prob: 0.6 };
  const watch = new LightWatch(async (_, look) => (look === "first" ? [nearGreen, smallRed] : []));
  const picture = darkPicture(640, 800);
  await watch.look(picture, order(0), () => {});
  expect(await watch.look(picture, order(250), () => {})).toMatchObject({ lights: [], isInDoubt: true });
});
