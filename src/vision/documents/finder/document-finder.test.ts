/*
 * Runs the document finder in its real worker, with its model, on stored photos. Each photo is
 * scaled into a black square, stripped to RGB bytes and sent to the worker that both tests share.
 * The first test compares corners with measured ones; the second checks the box of a cut-off sheet
 * and that plain grounds give nothing.
 */
import { afterAll, expect, test } from "vitest";
import { FunctionWorker } from "../../../platform/workers/function-worker.ts";
import type { DocumentFinderFunctions } from "./document-finder.worker.ts";

const pictures = import.meta.glob<string>("./pictures/*.jpg", { query: "?url", import: "default", eager: true });

const open = () => new Worker(new URL("./document-finder.worker.ts", import.meta.url), { type: "module" });
const worker = new FunctionWorker<DocumentFinderFunctions>("The document finder", open, { limit: 120_000 });
const finder = worker.call;
afterAll(() => worker.end());

/** The picture as the finder gets it: 640 x 640, black beside it. */
async function read(name: string, light = 1) {
  const picture = await createImageBitmap(await (await fetch(pictures[`./pictures/${name}.jpg`]!)).blob());
  const context = new OffscreenCanvas(640, 640).getContext("2d", { alpha: false })!;
  // The longer side fills the square: 1080 x 1920 becomes 360 x 640 and lies from x = 140 to 500.
  const scale = 640 / Math.max(picture.width, picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale];
  context.drawImage(picture, (640 - width) / 2, (640 - height) / 2, width, height);
  const rgb = new Uint8Array(context.getImageData(0, 0, 640, 640).data.filter((_, i) => i % 4 < 3));
  // Rounding up keeps dim pixels apart from the black margin, by which the finder tells where the
  // picture ends when it gets no size. At light 0.15 a value of 6 gives 0.9 and becomes 1, while 0
  // stays 0.
  return rgb.map((value) => Math.ceil(value * light));
}

test("finds the corners of sheets and cards on restless ground, in the dark, too", async () => {
  expect(await finder.load()).toBe(true);
  for (const [name, light, corners] of [
    ["small-print-on-photo", 1, [269, 211, 447, 195, 430, 495, 239, 472]],
    ["table-beside-clutter", 1, [194, 215, 361, 150, 431, 425, 223, 471]],
    ["news-on-checked-cloth", 1, [155, 112, 423, 100, 462, 479, 179, 507]],
    ["letter-on-grass", 1, [131, 187, 353, 152, 400, 464, 182, 497]],
    ["book-on-gravel", 1, [176, 261, 441, 225, 467, 428, 185, 448]],
    ["two-sheets", 1, [167, 86, 408, 62, 422, 413, 185, 422]],
    ["bank-card", 1, [197, 210, 462, 212, 474, 376, 195, 381]],
    ["identity-card", 1, [207, 259, 499, 221, 531, 409, 220, 443]],
    ["letter-on-grass", 0.15, [131, 187, 353, 152, 400, 464, 182, 497]],
  ] as const) {
    // Without a find the list is empty, the smallest distance is Infinity and the check below
    // fails.
    const found = (await finder.find(await read(name, light)))?.[0]?.corners ?? [];
    for (let i = 0; i < corners.length; i += 2) {
      // The nearest found corner counts, so it doesn't matter at which corner the finder begins.
      const distances = found.map(([x, y]) => Math.hypot(x - corners[i]!, y - corners[i + 1]!));
      // 2 % of the picture's side
      expect(Math.min(...distances), `${name}, light ${light}`).toBeLessThan(13);
    }
  }
});

test("a sheet that is cut off ends at the picture's edge; floors and cloths are no sheets", async () => {
  const [found] = (await finder.find(await read("cut-off")))!;
  // This picture reaches from 140 to 500.
  expect(found!.x).toBeGreaterThanOrEqual(140);
  expect(found!.x).toBeLessThan(153);
  expect(found!.x + found!.width).toBeGreaterThan(487);
  // The box may pass 500, as the mask has a cell at both ends of its span. For 360 x 640 pixels a
  // cell is about 5.05 wide, and 72 of them make about 364.
  expect(found!.x + found!.width).toBeLessThan(507);
  for (const name of ["checked-cloth", "cloth-and-hall", "bricks"]) {
    expect(await finder.find(await read(name)), name).toBeUndefined();
  }
});
