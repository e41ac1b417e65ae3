import type { Picture } from "../../src/vision/traffic-lights/finder/picture.ts";
import { drawStreet } from "../../src/vision/traffic-lights/finder/test-streets.ts";
import { green } from "../../src/vision/traffic-lights/finder/traffic-light.ts";
import { TrafficLightFinder } from "../../src/vision/traffic-lights/finder/traffic-light-finder.ts";
import { readRoad } from "../../src/vision/traffic-lights/trust-controller.ts";

const picturesASecond = 4;
const secondsAStreet = 5;
/** As far as the hand moves, in pixels. */
const reach = 24;

/** What a moving hand sees of the street. */
function cut({ rgba, width, height }: Picture, right: number, down: number): Picture {
  const size = { width: width - reach, height: height - reach };
  const seen = new Uint8ClampedArray(size.width * size.height * 4);
  for (let row = 0; row < size.height; row++) {
    const start = ((row + down) * width + right) * 4;
    seen.set(rgba.subarray(start, start + size.width * 4), row * size.width * 4);
  }
  return { rgba: seen, ...size };
}

/** Runs in the measured page: films streets without a traffic lamp, and counts the pictures for which "绿灯" would be said. */
export async function countGreens(minutes: number) {
  const finder = new TrafficLightFinder();
  await finder.load();
  let greens = 0;
  for (let street = 0; street < (minutes * 60) / secondsAStreet; street++) {
    const { picture } = drawStreet({ seed: 50_000 + street, lamps: [0, 0], misleading: [0, 4] });
    for (let shot = 0; shot < picturesASecond * secondsAStreet; shot++) {
      const sway = (pace: number) => Math.round(((Math.sin(shot / pace) + 1) / 2) * reach);
      const order = { time: (shot * 1000) / picturesASecond, strategy: "twoSquare" } as const;
      const { lights } = await finder.watch(String(street), cut(picture, sway(2), sway(3)), order, () => {});
      if (readRoad(lights)?.signal === green) greens++;
    }
  }
  finder.unload();
  return greens;
}
