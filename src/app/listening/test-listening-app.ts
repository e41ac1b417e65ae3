import { expect } from "vitest";
import twoSentences from "../../platform/simulated/recordings/two-sentences.wav?url";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { VadDetectors } from "../../speech/input/voice-activity/vad-detectors.ts";
import { VoiceInputController } from "../../speech/input/voice-input-controller.ts";
import { startTestApp } from "../test-app.ts";

export const sampleRate = 16_000;

/** What the tests of a file speak. */
export async function loadBothSentences() {
  // The detector is loaded once, before a test waits for it.
  const { files, assets } = (await createTestPhone()).platform;
  await new VadDetectors(files, assets).warmUpVadDetector();
  const file = await (await fetch(twoSentences)).arrayBuffer();
  return Float32Array.from(new Int16Array(file.slice(44)), (sample) => sample / 32768);
}

export async function startListeningApp() {
  const app = await startTestApp();
  // Getting ready asks for nothing.
  expect(await app.phone.platform.permissions.status("microphone")).toBe("denied");
  return { ...app, controller: app.get(VoiceInputController) };
}

export const recordingsOf = ({ platform: { files } }: SimulatedPhone) =>
  files.list(files.temporaryDirectory).filter((path) => /\.(pcm|aac)$/.test(path));
