import { afterEach, expect, test, vi } from "vitest";
import { translateKey } from "../../core/language/translations.ts";
import type { VoiceInputListener } from "../../speech/input/voice-input.ts";
import { VoiceInteractionService } from "./voice-interaction-service.ts";

afterEach(() => void vi.useRealTimers());

/** A phone that takes its time between the closing tone and the recording, and before the first tone, too. */
function setUp(recognize: () => Promise<{ text: string }>, opening = Promise.resolve()) {
  const said: string[] = [];
  let listener!: VoiceInputListener;
  const nothing = async () => {};
  const neighbours = {
    input: {
      startListening: async (heardBy: VoiceInputListener) => {
        listener = heardBy;
        await opening;
        listener.onVoiceInputStateChanged("listening");
      },
      stopListening: nothing,
    },
    recognition: { recognizeNavigationSpeech: recognize },
    voice: { speakNavigationText: async (text: string) => void said.push(text), stopNavigationSpeech: nothing },
    vibration: { recordingReadyVibrate: nothing, errorVibrate: nothing, recordingEndVibrate: nothing },
    sounds: { playMicOn: nothing, playVadSpeechEnd: nothing, playMicOff: nothing },
    app: { isShown: true, onChange: () => () => {} },
  };
  const service = new VoiceInteractionService(
    neighbours as unknown as ConstructorParameters<typeof VoiceInteractionService>[0],
  );
  return { service, said, input: () => listener };
}

test("nobody is left alone with the closing tone, and a tap then doesn't end the request", async () => {
  vi.useFakeTimers();
  const { service, said, input } = setUp(async () => ({ text: "" }));
  await service.startVoiceInteraction();
  input().onVoiceInputStateChanged("stop");
  expect(service.state).toBe("recognizing");
  await vi.advanceTimersByTimeAsync(3500);
  expect(said.splice(0)).toEqual([translateKey("A00166")]);
  await input().onFinalRecording!("/recording.aac");
  await vi.advanceTimersByTimeAsync(20_000);
  expect([said, service.state]).toEqual([["没有听清，请再说一次"], "idle"]);

  await service.startVoiceInteraction();
  input().onVoiceInputStateChanged("stop");
  await service.cancelVoiceInteraction();
  input().onVoiceInputDiscarded!();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(said).toHaveLength(1);
});

test("whoever waits for the first tone isn't left in silence, and isn't spoken to once the phone listens", async () => {
  vi.useFakeTimers();
  const opening = Promise.withResolvers<void>();
  const { service, said } = setUp(async () => ({ text: "" }), opening.promise);
  void service.startVoiceInteraction();
  await vi.advanceTimersByTimeAsync(3500);
  expect(said.splice(0)).toEqual([translateKey("A00166")]);
  opening.resolve();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(said).toEqual([]);
});
