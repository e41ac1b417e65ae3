/*
 * Shows a simulated phone's camera in a video and returns the handles with which a benchmark loads
 * it. Starting adds engines in workers, each with its own port from the camera, and a listener on
 * the page if asked. Stopping takes away what the last start added, so every start needs its stop
 * before the next one. The frame count runs on across cases, so callers compare two readings.
 */
import { createTestPhone } from "../../src/platform/simulated/test-phone.ts";
import type { TestEngine } from "../../src/platform/frames/test-engine.worker.ts";
import { FunctionWorker } from "../../src/platform/workers/function-worker.ts";
import { CameraService } from "../../src/vision/camera/camera-service.ts";

/** Runs in the measured page: a camera that shows its film, and engines that look. */
export async function openBenchCamera() {
  const phone = await createTestPhone();
  const camera = new CameraService(phone.platform);
  await camera.initializeCamera();
  const video = document.body.appendChild(document.createElement("video"));
  // Browsers let a film without sound play before the user has touched the page.
  video.muted = true;
  camera.controller!.preview!.showIn(video);
  let engines: FunctionWorker<TestEngine>[] = [];
  // Does nothing until a start with a listener replaces it, so that a stop needs no check.
  let stopListening = () => {};

  return {
    async start(count: number, isHeard: boolean) {
      engines = Array.from({ length: count }, () => {
        const url = new URL("../../src/platform/frames/test-engine.worker.ts", import.meta.url);
        return new FunctionWorker<TestEngine>("An engine", () => new Worker(url, { type: "module" }), {
          limit: 600_000,
        });
      });
      for (const engine of engines) {
        const port = camera.connectFrames();
        // The port is transferred, not copied: from here on the worker owns it and the page can no
        // longer use it.
        await engine.with({ transfer: [port] }).connect(port);
        // Waiting for this call would keep the remaining engines from starting. The empty catch
        // keeps its rejection from being reported as unhandled.
        engine.call.pull({ width: 640, height: 640, fit: "contain", format: "rgb" }, 5).catch(() => {}); // until it is ended
      }
      if (isHeard) stopListening = camera.onFrame(() => {}, ["brightness"]);
    },
    stop() {
      stopListening();
      for (const engine of engines) engine.end();
    },
    frames: () => video.getVideoPlaybackQuality().totalVideoFrames,
  };
}

export type BenchCamera = Awaited<ReturnType<typeof openBenchCamera>>;
