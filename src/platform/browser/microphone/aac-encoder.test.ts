import { afterEach, expect, test, vi } from "vitest";
import { AacEncoder } from "./aac-encoder.ts";

afterEach(() => void vi.useRealTimers());

test("a recording made while the encoder still loads, which a busy phone takes long for, is not lost", async () => {
  vi.useFakeTimers();
  const settings = { sampleRate: 16000, channelCount: 1, bitRate: 64000 };
  const encoder = new AacEncoder();
  encoder.warmUp(settings);
  const recording = encoder.start(settings);
  recording.add(new Int16Array(16_000));
  // No answer can have come meanwhile: the page has not been left for a moment.
  vi.advanceTimersByTime(30_000);
  await Promise.resolve();
  recording.add(new Int16Array(16_000));
  const file = recording.finish();
  vi.advanceTimersByTime(30_000);
  expect((await file).length).toBeGreaterThan(100);
});
