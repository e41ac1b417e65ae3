import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestCamera } from "../camera/test-cameras.ts";
import { RecognitionCamera } from "./recognition-camera.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a camera that another app holds at first comes with the light that the page wants", async () => {
  const { camera, hardware } = createTestCamera();
  const tab = new RecognitionCamera(camera);
  const leave = tab.follow();
  hardware.refusals = 1;
  await tab.start("torch");
  expect(camera.isCameraReady).toBe(false);
  await vi.advanceTimersByTimeAsync(8000);
  expect(camera).toMatchObject({ isCameraReady: true, appliedFlashMode: "torch" });

  // Not after the tab was left meanwhile.
  await tab.stop();
  hardware.refusals = 1;
  await tab.start("torch");
  await tab.stop();
  await camera.resumeCamera();
  await vi.advanceTimersByTimeAsync(8000);
  expect(camera).toMatchObject({ isCameraReady: true, appliedFlashMode: "off" });
  leave();
  camera.dispose();
});
