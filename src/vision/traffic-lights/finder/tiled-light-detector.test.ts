import { expect, test } from "vitest";
import type { DetectStrategy } from "./detect-strategy.ts";
import type { Picture } from "./picture.ts";
import { TiledLightDetector } from "./tiled-light-detector.ts";
import type { TrafficLight } from "./traffic-light.ts";

const green: TrafficLight = { x: 10, y: 10, width: 20, height: 20, label: 1, prob: 0.8 };

/** A detector that finds what the test puts into the picture, and remembers the sizes that it was shown. */
function startDetector(strategy: DetectStrategy, size: { width: number; height: number }) {
  const shown: string[] = [];
  let found: readonly TrafficLight[] = [];
  const detector = new TiledLightDetector(async ({ width, height }) => {
    shown.push(`${width}x${height}`);
    return found;
  });
  detector.setStrategy(strategy);
  const picture: Picture = { rgba: new Uint8Array(size.width * size.height * 4), ...size };
  const reports: (readonly TrafficLight[])[] = [];
  const look = async (time: number, lights: readonly TrafficLight[], previous: readonly TrafficLight[] = []) => {
    found = lights;
    shown.length = 0;
    const pass = await detector.detectFrame(picture, time, previous, (early) => reports.push(early));
    return { ...pass, shown: [...shown] };
  };
  return { look, reports, detector };
}

test("known lights are followed for a second, then the whole picture is looked at once", async () => {
  const { look } = startDetector("twoSquare", { width: 1080, height: 1920 });
  const modes: string[] = [];
  for (let time = 0; time <= 1500; time += 250) modes.push((await look(time, [green], [green])).mode);
  expect(modes).toEqual(["roi", "roi", "roi", "roi", "two-square", "roi", "roi"]);
  const { lights, shown } = await look(1600, [green], [{ ...green, x: 900, y: 1000 }]);
  expect(shown).toEqual(["640x640"]);
  expect(lights).toEqual([{ ...green, x: 450, y: 700 }]);
});

test("an empty whole picture is followed by tiles", async () => {
  const { look, detector } = startDetector("fullPlusSliding", { width: 1080, height: 700 });
  const empty = await look(0, []);
  expect([empty.mode, empty.shown, empty.debugLines.at(-1)]).toEqual([
    "full-empty",
    ["1080x700"],
    "sliding: queued next-frame=true",
  ]);
  const tiled = await look(250, []);
  expect([tiled.mode, tiled.shown.length]).toEqual(["sliding", 4]);
  expect(tiled.debugLines[1]).toBe("sliding: tiles=2x2 stride=576 overlap=10% raw=0 deduped=0");
  await look(500, []);
  detector.setStrategy("fullOnly");
  expect((await look(750, [green])).mode).toBe("full");
});

test("what tiles have shown is reported when it changes", async () => {
  const { look, reports } = startDetector("slidingOnly", { width: 640, height: 1280 });
  const { lights } = await look(0, [green]);
  expect(reports.map((early) => early.length)).toEqual([1, 2, 3]);
  expect(lights).toHaveLength(3);
  const small = startDetector("slidingOnly", { width: 480, height: 640 });
  expect((await small.look(0, [green])).debugLines[1]).toBe(
    "sliding: tiles=1x1 stride=576 overlap=10% raw=1 deduped=1",
  );
});
