import { expect, test } from "vitest";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import type { CameraFrame } from "../../platform/camera.ts";
import { CameraService } from "./camera-service.ts";

async function openedCamera(film: SimulatedPhone["cameraFilm"]) {
  const phone = await createTestPhone();
  phone.cameraFilm = film;
  const camera = new CameraService(phone.platform);
  await camera.initializeCamera();
  return { phone, camera };
}

const nextFrame = (camera: CameraService) =>
  new Promise<CameraFrame>((resolve) => {
    const stop = camera.onFrame((frame) => {
      stop();
      resolve(frame);
    });
  });

/** A webcam lies on its side; what it sees is cut to the same part everywhere. */
test.each([
  ["page", { width: 1920, height: 1080 }],
  ["camera", { width: 1080, height: 606 }],
] as const)("%s: frames, photo and preview show one upright picture", async (film, previewSize) => {
  const { phone, camera } = await openedCamera(film);
  const { width: long, height: short } = previewSize;
  expect(camera.controller?.previewSize).toEqual(previewSize);
  expect(camera.imageRotationDegrees).toBe(0);

  const frame = await nextFrame(camera);
  expect(frame).toMatchObject({ width: short, height: long });

  const photo = await createImageBitmap(await phone.platform.files.blob((await camera.takePicture())!));
  expect([photo.width, photo.height]).toEqual([expect.closeTo(short, -1), long]);
  camera.dispose();
});

function trackOf(camera: CameraService) {
  const video = document.createElement("video");
  camera.controller!.preview!.showIn(video);
  return (video.srcObject as MediaStream).getVideoTracks()[0]!;
}

test("light and zoom that are changed at one moment both hold", async () => {
  const { camera } = await openedCamera("room");
  await Promise.all([camera.setFlashMode("torch"), camera.setZoomLevel(2)]);
  expect(trackOf(camera).getSettings()).toMatchObject({ torch: true, zoom: 2 });
  await Promise.all([camera.setFlashMode("off"), camera.setFlashMode("torch"), camera.setFlashMode("off")]);
  expect(trackOf(camera).getSettings()).toMatchObject({ torch: false, zoom: 2 });
  camera.dispose();
});

test("pulled away, the camera comes back by itself; hidden, its light stays out", async () => {
  const { phone, camera } = await openedCamera("room");
  const first = trackOf(camera);
  phone.unplugCamera(500);
  const heard: number[] = [];
  camera.onFrame(({ id }) => heard.push(id));
  await expect.poll(() => camera.isCameraReady).toBe(false);
  await expect.poll(() => camera.isCameraReady).toBe(true);
  const second = trackOf(camera);
  expect([first.readyState, second.readyState]).toEqual(["ended", "live"]);
  const before = heard.length;
  await expect.poll(() => heard.length).toBeGreaterThan(before + 1);
  phone.toBackground();
  expect(second.readyState).toBe("ended");
  expect(camera.controller).toBeUndefined();
  camera.dispose();
});

test("a camera that hangs is opened anew, by those who wait for frames and by a photo", async () => {
  const { phone, camera } = await openedCamera("room");
  const { controller } = camera;
  const stop = camera.onFrame(() => {});
  phone.freezeCamera();
  await expect.poll(() => camera.isCameraReady && camera.controller !== controller).toBe(true);
  stop();

  phone.freezeCamera();
  await expect(camera.takePicture()).rejects.toThrow();
  await expect.poll(() => camera.isCameraReady).toBe(true);
  expect(await camera.takePicture()).toContain(".jpg");
  camera.dispose();
});
