/*
 * Drives a camera built on test hardware through its zoom, exposure, light metering, stabilization
 * and photo controls. Each test gets its subject from `openedCamera`, calls the camera as a page
 * would, and then compares the camera's own state with what reached the hardware.
 * `hardware.settings` records the settings in the order they arrived, so many expectations check
 * order as well as content.
 */
import { expect, test, vi } from "vitest";
import type { CameraRange } from "../../../platform/camera.ts";
import { createTestCamera, TestCameras } from "../test-cameras.ts";
import type { ZoomPreset } from "./zoom-preset.ts";

/**
 * `abilities` replaces single defaults of the test cameras. The record of settings is emptied
 * after opening, so that expectations list only what the test itself caused.
 */
async function openedCamera(abilities: Partial<TestCameras> = {}) {
  const subject = createTestCamera(Object.assign(new TestCameras(), abilities));
  await subject.camera.initializeCamera();
  subject.hardware.settings.length = 0;
  return subject;
}

// `widest` is the factor 0.5 clamped into the camera's range: 0.6 for the first camera, and 1 for
// the two that cannot go below 1.
test.each<[zoom: CameraRange, presets: ZoomPreset[], widest: number]>([
  [{ min: 0.6, max: 10 }, ["x0_5", "x1", "x2", "x3"], 0.6],
  [{ min: 1, max: 1.8 }, ["x1"], 1],
  [{ min: 1, max: 2 }, ["x1", "x2"], 1],
])("a camera that zooms %j offers %j", async (zoom, presets, widest) => {
  const { camera, hardware } = await openedCamera({ zoom });
  expect(camera.zoomPresets).toEqual(presets);
  expect(camera.zoomForPreset("x0_5")).toBe(widest);
  // The request is cut to the fixed limit of 15, not to the camera's own maximum, so even the
  // camera that ends at 1.8 is sent 15. The nearest preset is then the last one offered: with a
  // maximum of 2, x2 is 13 away and x1 is 14.
  await camera.setZoomLevel(20);
  expect(hardware.settings).toEqual(["zoom 15"]);
  expect(camera.currentPreset).toBe(presets.at(-1));
});

test("a page's own zoom is undone, unless the user has chosen another since", async () => {
  const { camera } = await openedCamera();
  await camera.setZoomLevel(2);
  await camera.setMainCameraBaseZoom();
  // The page's zoom is 1.5 times the x1 preset, not 1.5 times the 2 in use. The 2 is set aside and
  // still counts as the choice.
  expect(camera).toMatchObject({ currentZoom: 1.5, chosenZoom: 2 });
  await camera.returnZoom();
  expect(camera.currentZoom).toBe(2);
  await camera.setMainCameraBaseZoom();
  // Choosing a zoom drops the one set aside, so the following `returnZoom` has nothing to restore.
  await camera.setZoomLevel(3);
  await camera.returnZoom();
  expect(camera).toMatchObject({ currentZoom: 3, chosenZoom: 3 });
});

/**
 * The time range starts at a fraction, while the setting expected below is the whole number
 * 10_000.
 */
const manual = { sensorInfoSensitivityRange: [50, 3200], sensorInfoExposureTimeRange: [10_000.5, 1e9] };

test("the exposure for traffic lights stays until its last user leaves, and then nothing of it is left", async () => {
  const { camera, hardware } = await openedCamera({ characteristics: manual, exposureOffsets: { min: -2, max: 2 } });
  // A release without a user returns early, so the count cannot fall below zero.
  await camera.releaseExposureLock();
  expect(hardware.settings).toEqual([]);
  // The calls run in turn and the count goes 1, 2, 1. Only the first one darkens, and the release
  // restores nothing because one user remains.
  await Promise.all([camera.acquireExposureLock(), camera.acquireExposureLock(), camera.releaseExposureLock()]);
  const dark = [
    { controlAeMode: 0, sensorSensitivity: 50 },
    { controlAeMode: 0, sensorExposureTime: 10_000 },
  ];
  expect(hardware.settings).toEqual(dark);
  await camera.releaseExposureLock();
  // The last release resets the offset too, although only ISO and time had been set.
  expect(hardware.settings).toEqual([...dark, "auto exposure", "offset 0"]);
});

test("without manual exposure the compensation serves; without either nobody is counted", async () => {
  const compensating = await openedCamera({ exposureOffsets: { min: -2, max: 2 } });
  await compensating.camera.acquireExposureLock();
  expect(compensating.hardware.settings).toEqual(["offset -2"]);

  // The failed attempt sets the count back to zero. Had the user been counted, the release would
  // have sent "auto exposure" and "offset 0".
  const { camera, hardware } = await openedCamera();
  await camera.acquireExposureLock();
  await camera.releaseExposureLock();
  expect(hardware.settings).toEqual([]);
});

test("the light is judged by the mean of eight readings, and its changes are told after the first", async () => {
  const { camera, hardware } = await openedCamera();
  const told: boolean[] = [];
  camera.lowLightChanges.add((isLow) => told.push(isLow));
  // f/1 at ISO 100 for 2^-ev seconds reads as `ev`.
  const read = (ev: number) => {
    hardware.exposureInfo = { iso: 100, exposureTimeNs: 2 ** -ev * 1e9, aperture: 1 };
    return camera.getExposureInfo();
  };
  expect(await read(12)).toMatchObject({ lightLevel: "veryBright", isLowLight: false, queueSize: 1 });
  // With the 12 still in the window the mean is (12 + 7 × 5) / 8 = 5.875, which is not low, so
  // nobody is told.
  for (let reading = 0; reading < 7; reading++) await read(5);
  expect(told).toEqual([]);
  // The eighth 5 pushes the 12 out, which brings the mean to exactly 5.
  expect(await read(5)).toMatchObject({ ev100Average: 5, lightLevel: "normal", queueSize: 8 });
  // Each 1 that replaces a 5 lowers the mean by 0.5. The second gives 4, still normal, and the
  // third 3.5, which is dim. The rest stay low, so there is one message only.
  for (let reading = 0; reading < 8; reading++) await read(1);
  expect(told).toEqual([true]);
  // An exposure time of zero yields no value and is not added, so the level still comes from the
  // earlier eight.
  hardware.exposureInfo = { iso: 100, exposureTimeNs: 0, aperture: 1 };
  expect(await camera.getExposureInfo()).toMatchObject({ ev100: undefined, lightLevel: "dim" });
  // In another room.
  const later = performance.now() + 60_000;
  // A minute on, all earlier readings are past their ten seconds and the new 12 stands alone.
  vi.spyOn(performance, "now").mockReturnValue(later);
  expect(await read(12)).toMatchObject({ lightLevel: "veryBright", queueSize: 1 });
  vi.restoreAllMocks();
});

// The last column is the mode number sent to the hardware; undefined means that nothing is sent.
test.each([
  [[0, 1], "auto", 1],
  [[0, 1, 2], "best", 2],
  [[0, 1, 2], "standard", 1],
  ["none", "auto", undefined],
] as const)("stabilization modes %j: %s sets %s", async (modes, wanted, set) => {
  const characteristics = { controlAvailableVideoStabilizationModes: modes };
  const { camera, hardware } = await openedCamera({ characteristics });
  await camera.setVideoStabilization(wanted);
  expect(hardware.settings).toEqual(set === undefined ? [] : [{ controlVideoStabilizationMode: set }]);
  // An unsupported wish is ignored without an error and leaves the mode at "off".
  expect(camera.stabilizationMode).toBe(set === undefined ? "off" : wanted);
});

test("a photo is bounded by the preview, and one without a path is a failure", async () => {
  const { camera, hardware } = await openedCamera();
  const asked: unknown[] = [];
  // The fake reads this at each call, so the test can take the path away later.
  let path: string | undefined = "/photo.jpg";
  hardware.channels.provide("kestrova/camera/options", {
    takePictureWithOptions: (options) => {
      asked.push(options);
      return path;
    },
  });
  // The second call comes while the first is still under way: it answers undefined and never
  // reaches the hardware.
  const [photo, meanwhile] = await Promise.all([camera.takePicture(), camera.takePicture()]);
  expect([photo, meanwhile]).toEqual(["/photo.jpg", undefined]);
  const always = { quality: 95, previewAspectRatio: 16 / 9, supersampling: true, cropToPreviewAspectRatio: true };
  expect(asked).toEqual([{ ...always, maxWidth: 1920, maxHeight: 1080 }]);
  path = undefined;
  // With both options passed explicitly the size bounds become null; the other options are the
  // same as before.
  const whole = camera.takePicture({ supersampling: true, cropToPreviewAspectRatio: true });
  await expect(whole).rejects.toMatchObject({ code: "INVALID_PATH" });
  expect(asked.at(-1)).toEqual({ ...always, maxWidth: null, maxHeight: null });
});
