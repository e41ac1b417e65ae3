import { expect, onTestFinished, test } from "vitest";
import type { Picture } from "../picture.ts";
import { drawStreet } from "../test-streets.ts";
import { TrafficLightFinder } from "../traffic-light-finder.ts";
import type { TrafficLight } from "../traffic-light.ts";
import { areaShareText, describeEvidence, describeLight, describeLights } from "./light-texts.ts";
import { probePhoto, scanStillImage, suppressSameLabel } from "./photo-probe.ts";

const light = (change: Partial<TrafficLight> = {}): TrafficLight => {
  return { x: 100, y: 100, width: 50, height: 50, label: 1, prob: 0.8, ...change };
};
const blank = (width: number, height: number): Picture => ({ rgba: new Uint8Array(width * height * 4), width, height });
const postprocessed = { mode: "postprocessed", path: "album/街口.jpg", exposure: "day" } as const;

test("lights and their figures are told in short", () => {
  const size = { width: 640, height: 480 };
  const far = light({ x: 120.4, y: 56.6, width: 18.2, height: 40.7, prob: 0.876 });
  expect(describeLight(far, size)).toBe("G:0.88@120,57 box=18x41 area=0.241%");
  expect(describeLights([], size)).toBe("none");
  const evidence = { confidence: 0.56, peak: 80, oppositePeak: 0, hotFraction: 0.75, oppositeFraction: 0.03 };
  expect(describeEvidence({ ...evidence, coloredFraction: 0.4, ok: true }, 1)).toBe(
    "cv=0.56 gpk=80 hot=75% opp=3% clr=40% ok",
  );
  const shares = [0, 6, 10, 25, 100, 250].map((area) => areaShareText(area, { width: 100, height: 100 }));
  expect(shares).toEqual(["0.0000%", "0.0600%", "0.100%", "0.250%", "1.00%", "2.50%"]);
  expect(areaShareText(5, { width: 0, height: 0 })).toBe("0%");
});

test("a small photo is looked at once, a large one in tiles, and a quick look ends with the first light", async () => {
  const looks: number[] = [];
  const detect = async ({ width }: Picture) => {
    looks.push(width);
    return [light({ x: 10, y: 10 })];
  };
  expect(await scanStillImage(blank(640, 480), detect, false)).toHaveLength(1);
  expect((await scanStillImage(blank(1300, 640), detect, false)).map(({ x }) => x).toSorted((a, b) => a - b)).toEqual([
    10, 586, 670,
  ]);
  expect(looks.splice(0)).toEqual([640, 640, 640, 640]);
  const found = await probePhoto(blank(1300, 640), { ...postprocessed, mode: "native" }, detect);
  expect(looks).toEqual([640]);
  expect(found).toMatchObject({ rawLights: found.finalLights, candidateLights: found.finalLights });
  expect(found.lines).toHaveLength(8);
});

test("of two boxes on one lamp the surer one stays, of two colours both", () => {
  const near = light({ x: 110, prob: 0.9 });
  expect(suppressSameLabel([light(), near])).toEqual([near]);
  expect(suppressSameLabel([light(), { ...near, label: 0 }])).toHaveLength(2);
});

async function photograph(width: number, height: number, draw: (context: OffscreenCanvasRenderingContext2D) => void) {
  const canvas = new OffscreenCanvas(width, height);
  draw(canvas.getContext("2d")!);
  return canvas.convertToBlob({ type: "image/jpeg", quality: 0.95 });
}

test("the newest photo counts; a broken one fails, and the finder goes on", async () => {
  const finder = new TrafficLightFinder();
  onTestFinished(() => finder.unload());
  const { picture, lamps } = drawStreet({ seed: 85, lamps: [1, 2], misleading: [0, 3] });
  const pixels = new ImageData(new Uint8ClampedArray(picture.rgba), picture.width, picture.height);
  const street = await photograph(picture.width, picture.height, (context) => context.putImageData(pixels, 0, 0));

  const isLoaded = () =>
    finder.load().then(
      () => true,
      () => false,
    );
  await expect.poll(isLoaded).toBe(true);
  const overtaken = finder.probe(street, postprocessed);
  const newest = finder.probe(street, postprocessed);
  await expect(overtaken).rejects.toThrow("Another photo");
  const { finalLights, lines, picture: shown, ...size } = await newest;
  expect(finalLights).toMatchObject(lamps.map(({ label }) => ({ label })));
  expect(lines.slice(0, 2)).toEqual(["mode=post-image  source=gallery", "size=1080x1920  pixel=rgb  exposure=day"]);
  expect([size.width, size.height, shown.width, shown.height]).toEqual([1080, 1920, 900, 1600]);

  await expect(finder.probe(new Blob(["no photo"]), postprocessed)).rejects.toThrow("无法解码相册图片像素");
  const quick = { ...postprocessed, mode: "native" } as const;
  expect((await finder.probe(street, quick)).rawLights.length).toBeGreaterThan(0);
});
