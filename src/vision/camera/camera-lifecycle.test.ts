import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FlashMode, LensDirection } from "../../platform/camera.ts";
import { cameraAccessDenied } from "../../platform/camera.ts";
import { createTestCamera, TestCameras } from "./test-cameras.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type TestCamera = ReturnType<typeof createTestCamera>;

const ignore = (work: Promise<unknown>) => void work.catch(() => {});
const switchTo = async ({ camera }: TestCamera, lens: LensDirection) =>
  camera.switchLens({ name: lens, lensDirection: lens, sensorOrientation: 0 });

const requests = {
  pause: ({ camera }: TestCamera) => ignore(camera.pauseCamera()),
  resume: ({ camera }: TestCamera) => ignore(camera.resumeCamera()),
  background: ({ lifecycle }: TestCamera) => lifecycle.tell("paused"),
  foreground: ({ lifecycle }: TestCamera) => lifecycle.tell("resumed"),
  front: (test: TestCamera) => ignore(switchTo(test, "front")),
  photo: ({ camera }: TestCamera) => ignore(camera.takePicture()),
  dispose: ({ camera }: TestCamera) => camera.dispose(),
} as const;
type Request = keyof typeof requests;

/** The lens in use in the end, or "dark". */
const cases: readonly [asked: readonly Request[], end: LensDirection | "dark"][] = [
  [["pause"], "dark"],
  [["pause", "resume"], "back"],
  [["pause", "resume", "pause"], "dark"],
  [["pause", "background", "foreground"], "dark"],
  [["background"], "dark"],
  [["background", "foreground"], "back"],
  [["background", "foreground", "background"], "dark"],
  [["background", "foreground", "background", "foreground"], "back"],
  [["background", "pause", "foreground"], "dark"],
  [["pause", "background", "resume", "foreground"], "back"],
  [["front"], "front"],
  [["front", "pause", "resume"], "front"],
  [["front", "background", "foreground"], "front"],
  [["front", "pause"], "dark"],
  [["photo"], "back"],
  [["photo", "pause"], "dark"],
  [["dispose", "resume"], "dark"],
];

test.each(cases)("at every wait of an initialisation: %j ends %s", async (asked, end) => {
  // The last waits lie after the opening: a photo and a change of the lens then find the camera ready.
  for (let waits = 0; waits <= 7; waits++) {
    const subject = createTestCamera();
    const { camera, hardware } = subject;
    hardware.hold();
    camera.addImageStreamListener(() => {});
    ignore(camera.initializeCamera());
    for (let passed = 0; passed < waits; passed++) {
      await vi.advanceTimersByTimeAsync(10);
      hardware.letOneThrough();
    }
    await vi.advanceTimersByTimeAsync(10);
    for (const request of asked) {
      requests[request](subject);
      await vi.advanceTimersByTimeAsync(5);
    }
    hardware.letAllThrough();
    await vi.advanceTimersByTimeAsync(6000);

    const context = `after ${waits} waits`;
    expect(hardware.lit, context).toEqual(end === "dark" ? [] : [end]);
    expect(hardware.mostLit, context).toBeLessThanOrEqual(1);
    expect(camera.isCameraReady, context).toBe(end !== "dark");
    expect(hardware.streams, context).toBe(end === "dark" ? 0 : 1);
    if (end !== "dark") expect(camera.lensDirection, context).toBe(end);
    camera.dispose();
  }
});

test("whoever waits for an opening that fails does not open a second camera beside the next one", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.refusals = 1;
  const answers = Promise.allSettled([1, 2, 3].map(() => camera.initializeCamera()));
  await vi.advanceTimersByTimeAsync(100);
  expect((await answers).map(({ status }) => status)).toEqual(["rejected", "fulfilled", "fulfilled"]);
  expect(hardware).toMatchObject({ openings: 2, mostLit: 1 });
});

test("a paused camera stays dark when a late photo asks for it", async () => {
  const { camera, hardware } = createTestCamera();
  await camera.initializeCamera();
  await camera.pauseCamera();
  await camera.initializeCamera();
  expect(await camera.waitForInitialization()).toBe(false);
  await expect(camera.takePicture()).rejects.toThrow("相机未初始化");
  expect(hardware.lit).toEqual([]);
});

test("a camera that can't be opened is tried again with growing pauses, only while it is wanted", async () => {
  const subject = createTestCamera();
  const { camera, hardware, lifecycle } = subject;
  camera.addImageStreamListener(() => {});
  await camera.initializeCamera();
  await vi.advanceTimersByTimeAsync(1000);
  hardware.refusals = 1000;
  hardware.lit.length = 0;
  hardware.lost.tell();
  await vi.advanceTimersByTimeAsync(60_000);
  const tried = hardware.openings;
  expect(tried).toBeGreaterThan(5);
  expect(tried).toBeLessThan(14);

  lifecycle.tell("paused");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(hardware.openings).toBe(tried);

  hardware.refusals = 2;
  lifecycle.tell("resumed");
  await vi.advanceTimersByTimeAsync(30_000);
  expect(camera.isCameraReady).toBe(true);
  expect(hardware.streams).toBe(1);
});

test("a lost camera comes back for a picture that nobody takes frames of", async () => {
  const { camera, hardware } = createTestCamera();
  await camera.initializeCamera();
  hardware.refusals = 2;
  hardware.lost.tell();
  expect(camera.isCameraReady).toBe(false);
  await vi.advanceTimersByTimeAsync(8000);
  expect(camera.isCameraReady).toBe(true);
  expect(hardware.mostLit).toBe(1);
});

test("a camera that another app holds at first comes by itself", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.refusals = 2;
  const opening = expect(camera.initializeCamera()).rejects.toThrow("refused");
  await vi.advanceTimersByTimeAsync(10);
  await opening;
  await vi.advanceTimersByTimeAsync(8000);
  expect(camera.isCameraReady).toBe(true);
  expect(hardware.mostLit).toBe(1);
});

test("whoever listens while a person is still being asked for the camera gets frames as soon as it opens", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.hold();
  ignore(camera.initializeCamera());
  camera.addImageStreamListener(() => {});
  await vi.advanceTimersByTimeAsync(5000);
  hardware.letAllThrough();
  await vi.advanceTimersByTimeAsync(500);
  expect(hardware).toMatchObject({ streams: 1, openings: 1 });
});

test("a person who refuses the camera is not asked again and again", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.refusals = 1000;
  hardware.refusal = cameraAccessDenied;
  camera.addImageStreamListener(() => {});
  await expect(camera.initializeCamera()).rejects.toThrow("refused");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(hardware.openings).toBeLessThanOrEqual(3);
});

test("a lens that fails leaves the former one in use, and says so", async () => {
  const subject = createTestCamera();
  const { camera, hardware } = subject;
  await camera.initializeCamera();
  const events: string[] = [];
  camera.cameraEvents.add(({ type }) => events.push(type));
  hardware.refusals = 2;
  await Promise.all([switchTo(subject, "front"), vi.advanceTimersByTimeAsync(100)]);
  expect(camera.lensDirection).toBe("back");
  expect(events).toEqual(expect.arrayContaining(["CameraSwitchStartEvent", "CameraSwitchCompleteEvent"]));
  await vi.advanceTimersByTimeAsync(5000);
  expect(hardware.lit).toEqual(["back"]);
  expect(camera.isCameraReady).toBe(true);
});

test("a pause that comes while a failed lens is put right keeps the camera dark", async () => {
  for (let milliseconds = 0; milliseconds < 40; milliseconds += 2) {
    const subject = createTestCamera();
    const { camera, hardware } = subject;
    await camera.initializeCamera();
    hardware.refusals = 1;
    ignore(switchTo(subject, "front"));
    await vi.advanceTimersByTimeAsync(milliseconds);
    ignore(camera.pauseCamera());
    await vi.advanceTimersByTimeAsync(5000);
    expect(hardware.lit).toEqual([]);
  }
});

test("the light that the user chose is there again after a pause", async () => {
  const { camera, hardware } = createTestCamera(new TestCameras(["back"]));
  await camera.initializeCamera();
  await camera.setFlashMode("torch" satisfies FlashMode);
  await camera.pauseCamera();
  await camera.resumeCamera();
  expect(hardware.settings.at(-1)).toBe("flash torch");
  expect(camera.appliedFlashMode).toBe("torch");
});
