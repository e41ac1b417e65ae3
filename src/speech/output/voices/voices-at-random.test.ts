import { afterEach, expect, test, vi } from "vitest";
import { AppEventBusService } from "../../../core/events/app-event-bus-service.ts";
import { ShownPart } from "../../../core/shown.ts";
import type { Channels, MethodChannels } from "../../../platform/channels.ts";
import { DeviceSpeechSynthesizerManager } from "../device-speech-synthesizer-manager.ts";
import { speechUtterance } from "../speech-utterance.ts";
import { createTestSpeech } from "../test-speech.ts";
import { DeviceSpeechVoiceManager } from "./device-speech-voice-manager.ts";
import { InstalledEngines, TtsEngineChannel } from "./installed-engines.ts";
import { VoiceSettingsBloc } from "./voice-settings-bloc.ts";
import { randomFrom } from "../../../platform/numbers/test-random.ts";
import { KeptPreferences } from "../../../platform/stores/kept-preferences.ts";
import { pause } from "../../../platform/waiting/pause.ts";

afterEach(() => void vi.useRealTimers());

const voice = (name: string, locale = "zh-CN") => ({ name, locale, language: locale });

type Engine = { voices: ReturnType<typeof voice>[]; fault?: "fails" | "hangs" | "is mute"; isGone?: boolean };

/** A phone with an engine of each kind. The first is its own and always sound. */
function installEngines(channels: MethodChannels, random: () => number) {
  const engines: Record<string, Engine> = {
    own: { voices: [voice("小云"), voice("小刚")] },
    other: { voices: [voice("小雨"), voice("小海"), voice("Amy", "en-US")] },
    third: { voices: [voice("小雪")] },
    english: { voices: [voice("Amy", "en-US")] },
    broken: { voices: [voice("小风")], fault: "fails" },
    stuck: { voices: [voice("小石")], fault: "hangs" },
    mute: { voices: [voice("小静")], fault: "is mute" },
  };
  let [engine, name] = ["own", ""];
  const phone = { start: 0 };
  const heard: string[] = [];
  const slowly =
    <Args>(work: (args: Args) => unknown) =>
    async (args: Args) => {
      const { start } = phone;
      await pause(random() * 300);
      if (start !== phone.start) return undefined; // its app has ended
      return work(args);
    };
  channels.provide("com.kestrova.app/tts_engine", {
    getEnginesWithLabels: () =>
      Object.keys(engines)
        .filter((one) => !engines[one]!.isGone)
        .map((one) => ({ name: one, label: one, isDefault: one === "own" })),
  });
  channels.provide("tts_plugin", {
    setEngine: slowly((wanted: string) => {
      const { fault, isGone } = engines[wanted]!;
      if (fault === "hangs") return new Promise(() => {});
      if (fault === "fails" || isGone) throw new Error("This engine can't be used");
      [engine, name] = [wanted, ""];
      return 1;
    }),
    setLanguage: () => ((name = ""), 1),
    setVoice: slowly((wanted: { name: string }) => {
      if (!engines[engine]!.voices.some((one) => one.name === wanted.name)) return 0;
      name = wanted.name;
      return 1;
    }),
    getVoices: () => engines[engine]!.voices,
    speak: ({ utteranceId }: { utteranceId: string }) => {
      const { voices, fault } = engines[engine]!;
      const speaker = voices.find((one) => one.name === name) ?? voices[0]!;
      const report = (event: string) => channels.callApp("tts_plugin", event, { utteranceId, message: "no sound" });
      void pause(100).then(() => report(fault === "is mute" ? "speak.onError" : "speak.onComplete"));
      heard.push(fault === "is mute" ? "silence" : speaker.locale);
      return 1;
    },
  });
  return {
    heard,
    startApp: () => {
      phone.start++;
      [engine, name] = ["own", ""];
    },
    uninstallSome: () => {
      for (const one of ["other", "third"]) engines[one]!.isGone = random() < 0.2;
    },
    has: (one: string, wanted: string) => wanted === "" || engines[one]!.voices.some((other) => other.name === wanted),
  };
}

test.each([42, 57])(
  "whatever is tried on walk %i and however the page is left, the app goes on speaking Chinese, also after a restart",
  async (seed) => {
    const random = randomFrom(seed);
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
    // The disk takes its time, too, by the same clock as all else.
    let isSlow = false;
    const disk = new KeptPreferences([], async () => (isSlow ? pause(random() * 300) : undefined));
    const { config, channels, coordinator } = await createTestSpeech({}, disk);
    const phone = installEngines(channels, random);
    vi.useFakeTimers();
    isSlow = true;
    const wait = (choices: readonly number[]) => vi.advanceTimersByTimeAsync(pick(choices));

    const startApp = () => {
      phone.startApp();
      let isAlive = true;
      const own: Channels = {
        invoke: (...call) => (isAlive ? channels.invoke(...call) : new Promise(() => {})),
        handle: (...handler) => channels.handle(...handler),
        listen: (...listener) => channels.listen(...listener),
      };
      const engines = new InstalledEngines(new TtsEngineChannel(own));
      const manager = new DeviceSpeechSynthesizerManager(own, engines, config, coordinator, new AppEventBusService());
      const voiceManager = new DeviceSpeechVoiceManager(own, engines, manager);
      // What has ended saves nothing more.
      const ownConfig = Object.create(config) as typeof config;
      ownConfig.updateConfigDomain = (...change) =>
        isAlive ? config.updateConfigDomain(...change) : new Promise<never>(() => {});
      return { manager, voiceManager, config: ownConfig, kill: () => void (isAlive = false) };
    };
    let app = startApp();
    const outcomes = new Set<string>();

    for (let round = 0; round < 60; round++) {
      phone.uninstallSome();
      const page = new ShownPart();
      page.set(true);
      const announcer = { announce: (text: string) => void outcomes.add(text) };
      const bloc = new VoiceSettingsBloc({ ...app, announcer, shown: page });
      bloc.open();
      for (let step = 0; step < 1 + random() * 4; step++) {
        await wait([0, 50, 400, 2000, 9000]);
        const { engines, voices } = bloc.state;
        if (random() < 0.6 && engines.length > 0) bloc.add({ type: "engineChosen", engine: pick(engines) });
        else if (voices.length > 0) bloc.add({ type: "voiceChosen", voice: pick(voices) });
      }
      await wait([0, 50, 400, 2000, 9000]);
      if (random() < 0.4) page.set(false);
      await wait([0, 100]);
      if (random() < 0.3) {
        app.kill();
        await vi.advanceTimersByTimeAsync(1000); // what was on its way to the disk gets there
        app = startApp();
      }
      bloc.close();
      await wait([0, 100, 500]);

      phone.heard.length = 0;
      const ended = vi.fn<(interrupted: boolean) => void>();
      app.manager.createSynthesizer().enqueuePlayItem(speechUtterance("现在左转"), ended);
      await vi.advanceTimersByTimeAsync(20_000);
      const { engine = "own", name } = config.getConfigDomain("voice");
      outcomes.add(`${engine} ${name}`);
      expect(ended.mock.calls[0], `round ${round}: ${engine} ${name}`).toEqual([false, "heard"]);
      expect([...new Set(phone.heard)], `round ${round}: ${engine} ${name}`).toEqual(["zh-CN"]);
      expect(phone.has(engine, name), `round ${round}: ${engine} ${name}`).toBe(true);
    }
    expect([...outcomes]).toEqual(
      expect.arrayContaining(["other 小海", "third 小雪", "这个语音引擎不能用，已换回原来的声音"]),
    );
  },
);
