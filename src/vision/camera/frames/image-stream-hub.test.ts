/*
 * Checks when the camera's image stream starts, stops and leads to a new opening, as listeners
 * come and go. A fake clock drives every wait, so a test moves time forward and then reads the
 * counts of streams and openings from the test hardware.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestCamera } from "../test-cameras.ts";

// The clock must be replaced before the camera is opened, so that its timers land on the fake one.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function openedCamera() {
  const subject = createTestCamera();
  await subject.camera.initializeCamera();
  return subject;
}

test("the stream runs while somebody listens, and a handover within two seconds keeps it", async () => {
  const { camera, hardware } = await openedCamera();
  const first = camera.addImageStreamListener(() => {});
  await vi.advanceTimersByTimeAsync(400);
  expect(hardware.streams).toBe(1);
  camera.removeImageStreamListener(first);
  // Just short of the two seconds, so the second listener finds the stream still running. The 5000
  // that follow show that the pending stop was dropped.
  await vi.advanceTimersByTimeAsync(1900);
  const second = camera.addImageStreamListener(() => {});
  await vi.advanceTimersByTimeAsync(5000);
  expect(hardware).toMatchObject({ streams: 1, openings: 1 });
  camera.removeImageStreamListener(second);
  // Now the two seconds pass with nobody listening, and the stream ends.
  await vi.advanceTimersByTimeAsync(2100);
  expect(hardware.streams).toBe(0);
});

test("who leaves while the stream starts leaves nothing running", async () => {
  const { camera, hardware } = await openedCamera();
  // Added and removed in the same step, before any timer can run.
  camera.removeImageStreamListener(camera.addImageStreamListener(() => {}));
  await vi.advanceTimersByTimeAsync(3000);
  expect(hardware.streams).toBe(0);
});

test("listeners of one moment all hear, one after another, also beside one that fails", async () => {
  const { camera } = await openedCamera();
  const heard: string[] = [];
  const fails = () => {
    throw new Error("full");
  };
  // `map` calls the method detached from the camera and passes an index as well, so it has to work
  // without `this` and ignore further arguments.
  const ids = [fails, () => heard.push("a"), () => heard.push("b")].map(camera.addImageStreamListener);
  expect(new Set(ids).size).toBe(3);
  await vi.advanceTimersByTimeAsync(340);
  // The failing listener comes first, yet both others hear the frame in order. Later frames may
  // have added more, hence the slice.
  expect(heard.slice(0, 2)).toEqual(["a", "b"]);
});

test("without a first frame the camera is opened anew; one that falls silent later is left alone", async () => {
  const { camera, hardware } = await openedCamera();
  hardware.sendsFrames = false;
  camera.addImageStreamListener(() => {});
  // Long enough for the missing first frame to be noticed and the camera to be opened a second
  // time.
  await vi.advanceTimersByTimeAsync(2000 + 300 + 1500 + 100);
  expect(hardware.openings).toBe(2);
  hardware.sendsFrames = true;
  await vi.advanceTimersByTimeAsync(1000);
  hardware.sendsFrames = false;
  // Frames have arrived by now, so even thirty silent seconds cause no third opening.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(hardware).toMatchObject({ openings: 2, streams: 1, mostLit: 1 });
});

test("the guard of a start does not open a camera that was sent to the background", async () => {
  const { camera, hardware, lifecycle } = await openedCamera();
  camera.addImageStreamListener(() => {});
  await vi.advanceTimersByTimeAsync(200);
  // The pause comes before the guard has run out. The wait after it is far longer than the one
  // that led to a new opening in the test above.
  lifecycle.tell("paused");
  await vi.advanceTimersByTimeAsync(30_000);
  expect(hardware).toMatchObject({ lit: [], openings: 1, streams: 0 });
});
