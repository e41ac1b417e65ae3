import { expect, onTestFinished, test } from "vitest";
import { rgbaToI420 } from "../../platform/frames/i420.ts";
import { WorkerFrames } from "../../platform/frames/worker-frames.ts";
import { SimulatedMotionSensors } from "../../platform/simulated/simulated-motion-sensors.ts";
import { SlantSensor } from "../../positioning/slant-sensor.ts";
import { drawStreet } from "./finder/test-streets.ts";
import { TrafficLightFinder } from "./finder/traffic-light-finder.ts";
import { startOutputs } from "./test-outputs.ts";
import { TrafficLightPipeline } from "./traffic-light-pipeline.ts";

/** A street with one lamp, as a camera's frame has it. */
function photograph(seed: number, slant: number) {
  const { picture } = drawStreet({ seed, lamps: [1, 1], misleading: [0, 0], hardship: slant });
  return rgbaToI420(new Uint8ClampedArray(picture.rgba), picture);
}

/** Shows a street ten times a second. */
function openCamera(seed: number, slant: number) {
  const generator = new MediaStreamTrackGenerator({ kind: "video" });
  const writer = generator.writable.getWriter();
  let street = photograph(seed, slant);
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
      street = photograph(next, slant);
    },
  };
}

// With the two planes of colour swapped, green would stay green, and no red lamp would ever be told.
test.each([0, 25, -25])(
  "red and green are told of what a camera %i degrees aslant sees, and nothing stays behind",
  async (slant) => {
    const frames = new WorkerFrames();
    const camera = openCamera(5, slant);
    frames.show(camera.source);
    const finder = new TrafficLightFinder(() => frames.connect());
    onTestFinished(() => finder.unload());
    await finder.load();
    const user = startOutputs();
    const still = { motionState: { flags: 0, linear: 0, angular: 0 }, isStableLongEnough: true };
    const motion = { ...still, startMotionMonitoring: () => {}, stopMotionMonitoring: () => {} };
    const sensors = new SimulatedMotionSensors();
    // A phone that is turned to the left sees all turned to the right, and feels up on the right of its screen.
    const up = (slant * Math.PI) / 180;
    sensors.setAcceleration({ x: 9.8 * Math.sin(up), y: 9.8 * Math.cos(up), z: 0 });
    let stop = () => {};
    const watch = () => {
      const pipeline = new TrafficLightPipeline(
        { ...user.outputs, finder, frames, motion, slant: new SlantSensor(sensors) },
        { strategy: "twoSquare", contentGate: 0.03 },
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
    camera.show(32);
    await expect.poll(() => user.now.sounds).toEqual(["greenLight"]);
    expect([...new Set(user.told)]).toEqual(["红灯", "绿灯"]);

    stop();
    finder.unload();
    expect(user.now).toEqual({ word: undefined, sounds: [] });
    await expect.poll(() => frames.isAtRest).toBe(true);
  },
);
