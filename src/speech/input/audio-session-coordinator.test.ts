import { expect, test } from "vitest";
import type { AudioSession } from "../../platform/sound/audio-session.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { AudioSessionCoordinator, configureRecordingSession } from "./audio-session-coordinator.ts";

test("a recording is announced once when it begins and once when it ends", () => {
  const coordinator = new AudioSessionCoordinator();
  const events: string[] = [];
  coordinator.events.add((event) => events.push(event));
  coordinator.notifyRecordingEnded();
  coordinator.notifyRecordingStarted();
  coordinator.notifyRecordingStarted();
  coordinator.notifyRecordingEnded();
  expect(events).toEqual(["recordingStarted", "recordingEnded"]);
});

test("sound comes out of the phone only where nothing else is connected, and the held button silences other apps", async () => {
  const phone = await createTestPhone();
  const sent: Record<string, unknown>[] = [];
  const session: AudioSession = {
    ...phone.platform.audioSession,
    getDevices: () => phone.platform.audioSession.getDevices(),
    setConfiguration: async (configuration) => void sent.push(configuration),
  };
  expect(await configureRecordingSession(session, "mixWithOthers")).toBe(true);
  phone.setHeadset(true);
  expect(await configureRecordingSession(session, "interrupt")).toBe(false);
  expect(sent).toMatchObject([
    { categoryOptions: 1 + 4 + 8 + 32, androidAudioFocusGainType: 3 },
    { categoryOptions: 4 + 32, androidAudioFocusGainType: 4 },
  ]);
  const broken = { ...session, getDevices: () => Promise.reject(new Error("no list")) };
  expect(await configureRecordingSession(broken, "interrupt")).toBe(false);
});
