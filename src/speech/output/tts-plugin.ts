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

/** The speech engine's channel. The wrapper that registered last gets what the engine reports. */
export class TtsPlugin {
  private unregister?: () => void;

  constructor(
    private readonly channels: Channels,
    private readonly callbacks: TtsCallbacks = {},
  ) {}

  register() {
    this.release();
    this.unregister = this.channels.handle(channel, (method, args) => this.hear(method, args));
  }

  release() {
    this.unregister?.();
    delete this.unregister;
  }

  speak = (text: string, utteranceId: string) => this.call("speak", { text, focus: false, utteranceId });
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
    if (name === "onError") this.callbacks.onError?.(utteranceId, printed(message));
    else this.callbacks[name]?.(utteranceId);
  }
}

export const isRefusal = (reply: unknown) => reply === 0 || reply === false;
