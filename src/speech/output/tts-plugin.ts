import type { Channels } from "../../platform/channels.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

const channel = "tts_plugin";
/** An engine that has not answered by then counts as failed. */
const answerLimit = 6000;

/** What the engine reports, each with the id that "speak" gave the utterance; an engine that knows no ids leaves it out. */
export type TtsCallbacks = {
  onStart?: (id: string | undefined) => void;
  onProgress?: (id: string | undefined) => void;
  onComplete?: (id: string | undefined) => void;
  onCancel?: (id: string | undefined) => void;
  onError?: (id: string | undefined, message: string) => void;
};

const callbackNames: Readonly<Record<string, keyof TtsCallbacks | undefined>> = {
  "speak.onStart": "onStart",
  "synth.onStart": "onStart",
  "speak.onComplete": "onComplete",
  "synth.onComplete": "onComplete",
  "speak.onCancel": "onCancel",
  "speak.onError": "onError",
  "synth.onError": "onError",
  "speak.onProgress": "onProgress",
};
const ignoredNames = ["speak.onPause", "speak.onContinue"];

/** Brings each report of the engine to whoever spoke the sentence. */
class EngineReports {
  private static readonly all = new WeakMap<Channels, EngineReports>();
  private readonly speakers: TtsPlugin[] = [];
  private stop = () => {};

  static of(channels: Channels) {
    let reports = this.all.get(channels);
    if (!reports) this.all.set(channels, (reports = new EngineReports(channels)));
    return reports;
  }

  private constructor(private readonly channels: Channels) {}

  /** The newest speaker gets what comes without an id. */
  join(speaker: TtsPlugin) {
    if (this.speakers.length === 0)
      this.stop = this.channels.handle(channel, (method, args) => this.hear(method, args));
    this.speakers.push(speaker);
    return () => {
      this.speakers.splice(this.speakers.indexOf(speaker), 1);
      if (this.speakers.length === 0) this.stop();
    };
  }

  private hear(method: string, args: unknown) {
    const name = callbackNames[method];
    if (!name) {
      if (!ignoredNames.includes(method)) print(() => `Unknown method ${method}`);
      return;
    }
    const { utteranceId, message } = (typeof args === "object" && args !== null ? args : { message: args }) as {
      utteranceId?: string;
      message?: unknown;
    };
    const speaker = utteranceId === undefined ? undefined : this.speakers.find((other) => other.hasSpoken(utteranceId));
    (speaker ?? this.speakers.at(-1))?.report(name, utteranceId, message);
  }
}

/** The speech engine's channel. Several may be open: each hears of its own sentences. */
export class TtsPlugin {
  private leave?: () => void;
  /** Ids are remembered for a while: an engine may report late. */
  private readonly spoken: string[] = [];

  constructor(
    private readonly channels: Channels,
    private readonly callbacks: TtsCallbacks = {},
  ) {}

  register() {
    this.release();
    this.leave = EngineReports.of(this.channels).join(this);
  }

  release() {
    this.leave?.();
    delete this.leave;
  }

  hasSpoken = (utteranceId: string) => this.spoken.includes(utteranceId);

  speak = (text: string, utteranceId: string) => {
    this.spoken.push(utteranceId);
    if (this.spoken.length > 50) this.spoken.shift();
    return this.call("speak", { text, focus: false, utteranceId });
  };
  stop = () => this.call("stop");
  resetSynthesizer = () => this.call("resetSynthesizer");
  setLanguage = (locale: string) => this.call("setLanguage", locale);
  setVoice = (name: string, locale: string) => this.call("setVoice", { name, locale });
  setSpeechRate = (rate: number) => this.call("setSpeechRate", rate);
  setPitch = (pitch: number) => this.call("setPitch", pitch);
  setVolume = (volume: number) => this.call("setVolume", volume);
  setSharedInstance = (shared: boolean) => this.call("setSharedInstance", shared);
  getVoices = () => this.call("getVoices");

  async setEngine(name: string) {
    if (isRefusal(await this.call("setEngine", name))) throw new Error(`The speech engine ${name} was refused`);
  }

  private call(method: string, args?: unknown) {
    return this.channels.invoke(channel, method, args, answerLimit);
  }

  report(name: keyof TtsCallbacks, utteranceId: string | undefined, message: unknown) {
    if (name === "onError") this.callbacks.onError?.(utteranceId, printed(message));
    else this.callbacks[name]?.(utteranceId);
  }
}

export const isRefusal = (reply: unknown) => reply === 0 || reply === false;
