/*
 * Answers the speech engine's channel and speaks through the browser, or lets timers run in place
 * of a voice. `behaviour` is looked at on each call, so it can change between calls: it decides
 * whether set-up and speaking work, fail, are refused or never answer. Each text goes through
 * `say`, which logs it, begins it and leaves behind the functions with which a call or a screen
 * reader can end it.
 */
import { BrowserSpeech } from "../../browser/sound/browser-speech.ts";
import {
  provideSpeechEngine,
  speechEngineChannel,
  type Speaker,
  type SpeechReport,
  type SpeechSettings,
} from "../../browser/sound/speech-engine-channel.ts";
import { PlatformError, type MethodChannels, type NativeMethods } from "../../channels.ts";
import type { SpeechEngineBehaviour } from "../phone-options.ts";

export type Spoken = { text: string; state: "speaking" | "done" | "stopped" | "failed" };

const engines = [
  { name: "com.kestrova.voice", label: "模拟语音引擎", isDefault: true },
  { name: "com.kestrova.voice.second", label: "备用语音引擎", isDefault: false },
];
const chineseVoice = (name: string, gender: string) => ({ name, locale: "zh-CN", language: "zh-CN", gender });
const voicesWithoutSound: Record<string, ReturnType<typeof chineseVoice>[]> = {
  "com.kestrova.voice": [chineseVoice("小云", "female"), chineseVoice("小刚", "male")],
  "com.kestrova.voice.second": [chineseVoice("小雨", "female"), chineseVoice("小海", "male")],
};
const setUpMethods = ["setLanguage", "setVoice", "setSpeechRate", "setPitch", "setVolume", "setEngine"];

/** Speaks with the browser's voices; where there are none it takes the time that speaking would take. Remembers what it said. */
export class SimulatedSpeechEngine implements Speaker {
  readonly spoken: Spoken[] = [];
  /** 1 is natural. */
  speed = 1;
  private readonly browser = "speechSynthesis" in globalThis ? new BrowserSpeech() : undefined;
  /**
   * Belongs to the sentence said last; `say` replaces it each time, and `readScreen` with it.
   */
  private silenceCurrent = () => {};
  /** A screen reader begins to speak through the same engine, which ends the sentence of the app for it. */
  readScreen = () => {};
  private isInCall = false;

  constructor(
    channels: MethodChannels,
    public behaviour: SpeechEngineBehaviour,
  ) {
    // The handlers returned here are kept, because those provided below call them once `behaviour`
    // lets them through.
    const methods: NativeMethods = provideSpeechEngine(channels, this, engines);
    for (const name of setUpMethods) {
      channels.provide(speechEngineChannel, { [name]: (args: never) => this.setUp(() => methods[name]!(args)) });
    }
    channels.provide(speechEngineChannel, {
      speak: (args: { text: string }) => {
        if (this.behaviour !== "refuses") return methods["speak"]!(args as never);
        this.spoken.push({ text: args.text, state: "failed" });
        return 0;
      },
    });
  }

  private setUp(work: () => unknown) {
    if (this.behaviour === "fails") throw new PlatformError("TTS_FAILED", "The speech engine failed");
    // This promise never settles, so whoever waits for the set-up needs a time limit of their own.
    if (this.behaviour === "silent") return new Promise(() => {});
    return this.behaviour === "refuses" ? 0 : work();
  }

  async voices(engine: string) {
    const heard = this.browser?.voicesNow() ?? [];
    // Voices of the browser are given for any engine name; the made-up ones depend on it, and an
    // unknown engine has none.
    return heard.length > 0 ? heard : (voicesWithoutSound[engine] ?? []);
  }

  say(text: string, settings: SpeechSettings, report: (report: SpeechReport) => void) {
    const entry: Spoken = { text, state: "speaking" };
    this.spoken.push(entry);
    // The entry is brought up to date before the report goes on, so whoever gets the report
    // already finds the new state in `spoken`.
    const hear = (event: SpeechReport) => {
      if (event.type === "done") entry.state = "done";
      if (event.type === "cancelled") entry.state = "stopped";
      if (event.type === "failed") entry.state = "failed";
      report(event);
    };
    const silence = this.begin(text, settings, hear);
    this.silenceCurrent = () => {
      silence();
      if (entry.state === "speaking") entry.state = "stopped";
    };
    // Unlike `silenceCurrent`, this reports the end as cancelled. A sentence that has already
    // ended is left alone.
    this.readScreen = () => {
      if (entry.state !== "speaking") return;
      silence();
      hear({ type: "cancelled" });
    };
    // During a call the text is still logged, but ends as "stopped" at once. Timers are cleared
    // here before they can fire, so they report nothing.
    if (this.isInCall) this.silenceCurrent();
    return this.silenceCurrent;
  }

  private begin(text: string, settings: SpeechSettings, hear: (event: SpeechReport) => void) {
    if (this.behaviour === "silent") return () => {};
    // Waits for a timer even at 0 ms, so that `say` has returned before the report comes.
    if (this.behaviour === "fails") return after(0, () => hear({ type: "failed", message: "speech error: simulated" }));
    if (this.browser && this.browser.voicesNow().length > 0) {
      return this.browser.say(text, { ...settings, rate: settings.rate * this.speed }, hear);
    }
    // In milliseconds, with a rate of 0.5 as the natural one: five characters take (300 + 900) / 1
    // / 1 = 1200, and 600 at a speed of 2.
    const length = (300 + text.length * 180) / this.speed / (settings.rate * 2);
    const endings = [after(0, () => hear({ type: "started" })), after(length, () => hear({ type: "done" }))];
    return () => endings.forEach((end) => end());
  }

  /** During a phone call an engine takes texts, but is silent and reports neither a start nor an end. */
  interrupt(begin: boolean) {
    this.isInCall = begin;
    // The end of the call does not bring the silenced sentence back.
    if (begin) this.silenceCurrent();
  }
}

function after(milliseconds: number, work: () => void) {
  const timer = setTimeout(work, milliseconds);
  return () => clearTimeout(timer);
}
