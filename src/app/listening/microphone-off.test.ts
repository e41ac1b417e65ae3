import { beforeAll, describe, expect, test, vi } from "vitest";
import { translateKey } from "../../core/language/translations.ts";
import { createVoiceInteraction } from "../../navigation/open-navigation.tsx";
import type { VoiceInteractionService } from "../../navigation/voice-button/voice-interaction-service.ts";
import type { SimulatedPhone } from "../../platform/simulated/simulated-phone.ts";
import { VadDetectors } from "../../speech/input/voice-activity/vad-detectors.ts";
import { pressConfig, type VoiceInputConfig } from "../../speech/input/voice-input.ts";
import { until, wait, type startTestApp } from "../test-app.ts";
import { loadBothSentences, recordingsOf, sampleRate, startListeningApp } from "./test-listening-app.ts";

let bothSentences: Float32Array;
beforeAll(async () => {
  bothSentences = await loadBothSentences();
});

type TestApp = Awaited<ReturnType<typeof startTestApp>>;
type Way = (service: VoiceInteractionService, phone: SimulatedPhone, addFault: TestApp["addFault"]) => Promise<unknown>;
const speechPath = "v2/asrservice/recognize";
/** A busy machine takes long to notice that somebody speaks. */
const patientConfig: VoiceInputConfig = { mode: "vad", timeout: 30, afterSpeech: 500, filter: 500, echoCancel: true };

/** Speaks on for half a minute. */
const speaks = async (service: VoiceInteractionService, phone: SimulatedPhone) => {
  const words = bothSentences.subarray(0.9 * sampleRate, 2.4 * sampleRate);
  phone.setMicrophoneSound(Float32Array.from({ length: 30 * sampleRate }, (_, at) => words[at % words.length]!));
  // A look at the state may come too late on a busy machine: whatever was told counts.
  const told = vi.spyOn(service, "onVoiceInputStateChanged");
  await service.startVoiceInteraction(patientConfig);
  await until(() => told.mock.calls.some(([state]) => state === "check"));
};

const waysOut: Record<string, { way: Way; said?: string }> = {
  "an answer": { way: (service) => service.startVoiceInteraction(), said: "没有听懂" },
  silence: {
    way: async (service, phone) => {
      phone.setMicrophoneSound("silence");
      await phone.setSpeechText("");
      await service.startVoiceInteraction();
    },
    said: "没有听清，请再说一次",
  },
  "a second tap while speaking": {
    way: async (service, phone) => {
      await speaks(service, phone);
      await service.stopVoiceInteraction();
    },
    said: "没有听懂",
  },
  "a held button let go outside": {
    way: async (service) => {
      await service.startVoiceInteraction(pressConfig);
      await service.cancelVoiceInteraction();
    },
  },
  "an error of the service": {
    way: async (service, _, addFault) => {
      await addFault(speechPath, { status: 500 });
      await service.startVoiceInteraction();
    },
    said: "语音识别失败，请重试",
  },
  "no network": {
    way: async (service, phone) => {
      phone.setOnline(false);
      await service.startVoiceInteraction();
    },
    said: "没有网络连接，请检查网络设置",
  },
  "the page closed while listening": {
    way: async (service, phone) => {
      await speaks(service, phone);
      await service.dispose();
    },
  },
  "the page closed while recognising": {
    way: async (service, _, addFault) => {
      await addFault(speechPath, { delay: 3000 });
      await service.startVoiceInteraction();
      await until(() => service.state === "recognizing");
      await service.dispose();
    },
  },
  "a held button let go at once while the last question is still recognised": {
    way: async (service, _, addFault) => {
      await addFault(speechPath, { delay: 3000 });
      await service.startVoiceInteraction(pressConfig);
      await wait(500);
      const isOver = new Promise<void>((resolve) =>
        service.onStateChanged((state) => state === "recognizing" && resolve()),
      );
      void service.stopVoiceInteraction();
      await isOver;
      await Promise.all([service.startVoiceInteraction(pressConfig), service.stopVoiceInteraction()]);
    },
  },
  "a refused permission": {
    way: async (service, phone) => {
      const missing = vi.fn();
      service.callBack({ onMicPermissionMissing: missing });
      phone.setPermission("microphone", "denied");
      await service.startVoiceInteraction();
      expect(missing).toHaveBeenCalledOnce();
      expect(phone.sounds).toEqual([]); // no cue to speak
    },
  },
  "the app in the background": {
    way: async (service, phone) => {
      await speaks(service, phone);
      phone.toBackground();
    },
  },
  "a microphone taken away while speaking": {
    way: async (service, phone) => {
      await speaks(service, phone);
      phone.setPermission("microphone", "denied");
    },
    said: "麦克风被其他应用占用",
  },
  "a call while speaking": {
    way: async (service, phone) => {
      await speaks(service, phone);
      phone.interruptAudio(true);
      phone.interruptAudio(false);
    },
    said: "刚才的话没有听完，请再说一次",
  },
  // A phone may also take its own recording's end for one.
  "a call when all is said": {
    way: async (service, phone) => {
      await service.startVoiceInteraction();
      await until(() => service.state === "recognizing");
      phone.interruptAudio(true);
      phone.interruptAudio(false);
    },
    said: "没有听懂",
  },
  "a detector that can't be loaded": {
    way: async (service) => {
      const create = vi.spyOn(VadDetectors.prototype, "create").mockRejectedValue(new Error("no memory"));
      await service.startVoiceInteraction();
      await until(() => service.state === "idle");
      create.mockRestore();
    },
    said: "语音识别失败，请重试",
  },
};

describe("after every way out the microphone is off and no recording is left", () => {
  test.each(Object.entries(waysOut))("%s", async (_, { way, said }) => {
    const { phone, registry, addFault } = await startListeningApp();
    phone.setMicrophoneSound(bothSentences.subarray(0, 2.6 * sampleRate));
    await phone.setSpeechText("这是什么");
    const service = createVoiceInteraction(registry.resolve);
    await way(service, phone, addFault);
    await until(() => service.state === "idle");
    expect(phone.isMicrophoneOn).toBe(false);
    await until(() => recordingsOf(phone).length === 0);
    if (said) await until(() => phone.spoken.at(-1)?.text.includes(said));
    // A busy machine opens its microphone late.
    else expect(phone.spoken.filter(({ text }) => text !== translateKey("A00166"))).toEqual([]);
  });
});
