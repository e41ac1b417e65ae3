import { expect, onTestFinished, test } from "vitest";
import { rgbaToI420 } from "../../platform/frames/i420.ts";
import { WorkerFrames } from "../../platform/frames/worker-frames.ts";
import { drawStreet } from "./finder/test-streets.ts";
import { TrafficLightFinder } from "./finder/traffic-light-finder.ts";
import { startOutputs } from "./test-outputs.ts";
import { TrafficLightPipeline } from "./traffic-light-pipeline.ts";

/** A street with one lamp, as a camera's frame has it. */
function photograph(seed: number) {
  const { picture } = drawStreet({ seed, lamps: [1, 1], misleading: [0, 0] });
  return rgbaToI420(new Uint8ClampedArray(picture.rgba), picture);
}

/** Shows a street ten times a second. */
function openCamera(seed: number) {
  const generator = new MediaStreamTrackGenerator({ kind: "video" });
  const writer = generator.writable.getWriter();
  let street = photograph(seed);
  const timer = setInterval(() => {
    const frame = new VideoFrame(street.buffer, {
      format: "I420",
      codedWidth: street.width,
      codedHeight: street.height,
      timestamp: Math.round(performance.now() * 1000),
      colorSpace: { matrix: "smpte170m", primaries: "smpte170m", transfer: "smpte170m", fullRange: true },
    });
    writer.write(frame).catch(() => frame.close()); // closed
  }, 100);
  onTestFinished(() => {
    clearInterval(timer);
    generator.stop();
  });
  return {
    source: { track: generator as MediaStreamVideoTrack, exposure: () => ({}) },
    show: (next: number) => {
      street = photograph(next);
    },
  };
}

// With the two planes of colour swapped, green would stay green, and no red lamp would ever be told.
test("red and green are told of what the camera really sees, and nothing stays behind", async () => {
  const frames = new WorkerFrames();
  const camera = openCamera(5);
  frames.show(camera.source);
  const finder = new TrafficLightFinder(() => frames.connect());
  onTestFinished(() => finder.unload());
  await finder.load();
  const user = startOutputs();
  const still = { motionState: { flags: 0, linear: 0, angular: 0 }, isStableLongEnough: true };
  const motion = { ...still, startMotionMonitoring: () => {}, stopMotionMonitoring: () => {} };
  let stop = () => {};
  const watch = () => {
    const pipeline = new TrafficLightPipeline(
      { ...user.outputs, finder, frames, motion },
      { strategy: "twoSquare", contentGate: { isOn: true, threshold: 0.03 } },
    );
    pipeline.start();
    const stopFrames = frames.onFrame(pipeline.onCameraFrame, ["lampColour"]);
    stop = () => {
      stopFrames();
      pipeline.dispose();
    };
    // A busy machine may be too slow for it: its user hears so, and taps again.
    pipeline.results.add(({ type }) => {
      if (type !== "stalled") return;
      stop();
      watch();
    });
  };
  watch();
  await expect.poll(() => user.now.sounds).toEqual(["redLight"]);
  camera.show(11);
  await expect.poll(() => user.now.sounds).toEqual(["greenLight"]);
  expect([...new Set(user.told)]).toEqual(["红灯", "绿灯"]);

  stop();
  finder.unload();
  expect(user.now).toEqual({ word: undefined, sounds: [] });
  await expect.poll(() => frames.isAtRest).toBe(true);
});
