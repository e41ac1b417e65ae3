import { expect, onTestFinished, test } from "vitest";
import { MethodChannels } from "../../platform/channels.ts";
import { PrivateFiles } from "../../platform/browser/stores/private-files.ts";
import { drawSheetOnTable } from "../../platform/simulated/camera/sheet-on-table.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { watchOtherEnd } from "../../platform/workers/watch-other-end.ts";
import { AndroidDocumentDetector } from "./android-document-detector.ts";
import { DocumentDetectionService, usualDetection } from "./document-detection-service.ts";
import { squareOf } from "./finder/square-picture.ts";

const g = new OffscreenCanvas(540, 960).getContext("2d", { alpha: false, willReadFrequently: true })!;

/** A camera's worker as an engine sees it. */
class PulledCamera {
  pulls = 0;
  isClosed = false;
  /** Who pulls waits until the camera goes on. */
  silence: Promise<void> | undefined;

  connect() {
    const { port1, port2 } = new MessageChannel();
    watchOtherEnd(port1, () => (this.isClosed = true));
    port1.onmessage = async ({ data }: MessageEvent<{ pull?: number }>) => {
      if (data.pull === undefined) return;
      await this.silence;
      this.pulls++;
      const { rgb: pixels, ...frame } = squareOf(g.canvas);
      port1.postMessage({ pull: data.pull, picture: { pixels, frame } });
    };
    return port2;
  }
}

async function start(open?: () => Worker) {
  const files = await PrivateFiles.open(`test-${crypto.randomUUID()}`);
  const camera = new PulledCamera();
  const detector = new AndroidDocumentDetector(files, camera, open);
  onTestFinished(() => detector.disable());
  return { files, camera, detector, service: new DocumentDetectionService(detector, new MethodChannels()) };
}

test("it follows the live picture while it is enabled, and tells nothing old", async () => {
  drawSheetOnTable(g, "letter", { x: 0, y: 0, height: 32, turn: 0, leftUp: 0, topUp: 0 });
  const { camera, detector, service } = await start();
  await expect(service.detectFromFrame(usualDetection)).rejects.toMatchObject({ code: "CONFIG_ERROR" });
  expect(await detector.initialise()).toBe(true);
  expect(await service.detectFromFrame(usualDetection)).toEqual([]);
  expect(camera.pulls).toBe(0);

  const seen = () => service.detectFromFrame(usualDetection);
  detector.enable();
  await expect.poll(seen).toHaveLength(1);
  const [quad] = await seen();
  // 21 of the 24 centimetres that the picture is wide, and 29.7 of 42.7.
  expect(quad!.topLeft.x).toBeCloseTo(0.0625, 1);
  expect(quad!.bottomRight.x).toBeCloseTo(0.9375, 1);
  expect(quad!.area).toBeCloseTo(0.61, 1);
  expect(await service.detectFromFrame({ ...usualDetection, minAreaThreshold: 0.9 })).toEqual([]);

  const silence = Promise.withResolvers<void>();
  camera.silence = silence.promise;
  await expect.poll(seen).toEqual([]);
  silence.resolve();
  await expect.poll(seen).toHaveLength(1);

  detector.disable();
  expect(await seen()).toEqual([]);
  await expect.poll(() => camera.isClosed).toBe(true);
  const { pulls } = camera;
  await pause(400);
  expect(camera.pulls).toBe(pulls);
});

test("a photo is searched beside the live picture, in its own shape", async () => {
  const { files, detector, service } = await start();
  await detector.initialise();
  detector.enable();
  const photo = new OffscreenCanvas(1280, 720).getContext("2d", { alpha: false, willReadFrequently: true })!;
  drawSheetOnTable(photo, "letter", { x: 5, y: 0, height: 60, turn: 0, leftUp: 0, topUp: 0 });
  await files.write("/temporary/photo.jpg", await photo.canvas.convertToBlob({ type: "image/jpeg" }));
  await files.write("/temporary/text.jpg", "Dear aunt");
  const answers = await Promise.all([1, 2].map(() => service.detectFromFile("/temporary/photo.jpg", { ...usualDetection, minAreaThreshold: 0.1 }))); // prettier-ignore
  for (const [quad] of answers) {
    // The photo shows 80 by 45 centimetres, and its middle lies 5 to the right of the sheet's.
    expect(quad!.topLeft.x).toBeCloseTo((40 - 5 - 10.5) / 80, 1.5);
    expect(quad!.bottomRight.x).toBeCloseTo((40 - 5 + 10.5) / 80, 1.5);
    expect(quad!.bottomRight.y).toBeCloseTo((22.5 + 14.85) / 45, 1.5);
  }
  expect(await service.detectFromFile("/temporary/text.jpg")).toEqual([]);
  expect(await service.detectFromFile("/temporary/none.jpg")).toEqual([]);
});

test("a model that didn't load is tried again at the next call", async () => {
  const answersNo = URL.createObjectURL(
    new Blob(["onmessage = ({ data: { id } }) => postMessage({ id, value: false })"]),
  );
  let workers = 0;
  const { detector } = await start(() =>
    workers++ === 0
      ? new Worker(answersNo)
      : new Worker(new URL("./finder/document-finder.worker.ts", import.meta.url), { type: "module" }),
  );
  expect(await detector.initialise()).toBe(false);
  expect(detector.isAvailable).toBe(false);
  expect(await detector.initialise()).toBe(true);
  expect(detector.isAvailable).toBe(true);
});
