import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FlashMode, LensDirection } from "../../platform/camera.ts";
import { cameraAccessDenied, cameraLimits } from "../../platform/camera.ts";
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
  background: ({ app }: TestCamera) => app.set(false),
  foreground: ({ app }: TestCamera) => app.set(true),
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
    if (end !== "dark") expect(camera.lensDirection, context).toBe(end);
    camera.dispose();
  }
});

test("whoever waits for an opening that fails hears of it, and the next one is everybody's", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.refusals = 1;
  const openThrice = () => Promise.allSettled([1, 2, 3].map(() => camera.initializeCamera()));
  expect(new Set((await openThrice()).map(({ status }) => status))).toEqual(new Set(["rejected"]));
  // At once, and not after the pause that follows a failure.
  expect(new Set((await openThrice()).map(({ status }) => status))).toEqual(new Set(["fulfilled"]));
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
  const { camera, hardware, app } = subject;
  await camera.initializeCamera();
  await vi.advanceTimersByTimeAsync(1000);
  hardware.refusals = 1000;
  hardware.lit.length = 0;
  hardware.lost.tell();
  await vi.advanceTimersByTimeAsync(60_000);
  const tried = hardware.openings;
  expect(tried).toBeGreaterThan(5);
  expect(tried).toBeLessThan(14);

  app.set(false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(hardware.openings).toBe(tried);

  hardware.refusals = 2;
  app.set(true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(camera.isCameraReady).toBe(true);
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

test("a person who refuses the camera is not asked again and again", async () => {
  const { camera, hardware } = createTestCamera();
  hardware.refusals = 1000;
  hardware.refusal = cameraAccessDenied;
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

test("an open camera that sends nothing is opened anew, and after a photo that came to nothing, too", async () => {
  const { camera, hardware, app } = createTestCamera();
  hardware.silence.tell(); // nobody wants it yet
  await camera.initializeCamera();
  hardware.silence.tell();
  expect(camera.isCameraReady).toBe(false);
  await vi.advanceTimersByTimeAsync(10);
  expect(camera.isCameraReady).toBe(true);
  expect(hardware.openings).toBe(2);

  hardware.hold();
  const photo = expect(camera.takePicture()).rejects.toThrow("no answer");
  await vi.advanceTimersByTimeAsync(cameraLimits.photo);
  await photo;
  hardware.letAllThrough();
  await vi.advanceTimersByTimeAsync(10);
  expect(hardware).toMatchObject({ openings: 3, mostLit: 1 });
  expect(camera.isCameraReady).toBe(true);

  app.set(false);
  hardware.silence.tell();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(hardware.openings).toBe(3);
});

test("what somebody holds of the camera is there again after each opening", async () => {
  const hardware = new TestCameras(["back"]);
  hardware.characteristics = {
    sensorInfoSensitivityRange: [50, 3200],
    controlAvailableVideoStabilizationModes: [0, 1],
  };
  const { camera, app } = createTestCamera(hardware);
  await camera.initializeCamera();
  await camera.setFlashMode("torch" satisfies FlashMode);
  await camera.setZoomLevel(2);
  await camera.setVideoStabilization("standard");
  await camera.acquireExposureLock();
  const reopened = async (reopen: () => unknown) => {
    hardware.settings.length = 0;
    await reopen();
    await vi.advanceTimersByTimeAsync(1000);
    expect(camera.isCameraReady).toBe(true);
    return hardware.settings;
  };
  const light = "flash torch";
  const dark = { controlAeMode: 0, sensorSensitivity: 50 };
  const all = [light, "zoom 2", dark, { controlVideoStabilizationMode: 1 }];
  expect(await reopened(() => hardware.lost.tell())).toEqual(all);
  const lookAway = () => {
    app.set(false);
    app.set(true);
  };
  expect(await reopened(lookAway)).toEqual(all);

  // Whoever pauses it has done with it, but for what is held by name.
  const leave = async () => {
    await camera.pauseCamera();
    await camera.releaseExposureLock();
    await camera.acquireExposureLock();
    await camera.resumeCamera();
  };
  expect(await reopened(leave)).toEqual([light, dark]);
  expect(camera).toMatchObject({ appliedFlashMode: "torch", currentZoom: 1, stabilizationMode: "off" });
});

test("an app that was left while the camera was being opened has it when it comes back", async () => {
  const { camera, hardware, app } = createTestCamera();
  hardware.hold();
  ignore(camera.initializeCamera());
  hardware.letOneThrough();
  await vi.advanceTimersByTimeAsync(10);
  app.set(false);
  await vi.advanceTimersByTimeAsync(10_000);
  hardware.letAllThrough();
  app.set(true);
  expect(camera.isCameraReady).toBe(false);
  await vi.advanceTimersByTimeAsync(600);
  expect(camera.isCameraReady).toBe(true);
  expect(hardware.mostLit).toBe(1);
});
