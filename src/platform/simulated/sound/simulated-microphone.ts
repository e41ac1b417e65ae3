import type { SoundListener, SoundSettings, SoundSource } from "../../browser/microphone/sound-source.ts";
import type { Permissions } from "../../phone/permissions.ts";
import twoSentences from "../recordings/two-sentences.wav?url";

/**
 * What the phone hears from the start of each recording on: the desk's own microphone, two spoken sentences, nothing, the
 * sound file at an address, or samples at 16 kHz between -1 and 1. After its end there is silence.
 */
export type MicrophoneSound = "desk" | "speech" | "silence" | (string & {}) | Float32Array;

const sampleRate = 16000;
const blockLength = 1024;

export class SimulatedMicrophone implements SoundSource {
  sound: MicrophoneSound = "desk";
  /** Each open recording, by the way to take the microphone from it. */
  private readonly users = new Set<() => void>();

  constructor(
    private readonly desk: SoundSource,
    private readonly permissions: Permissions,
  ) {}

  get isOn() {
    return this.users.size > 0;
  }

  /** As when the person takes the permission back in the middle of a recording. */
  takeAway() {
    for (const lose of [...this.users]) lose();
  }

  async open(settings: SoundSettings, listener: SoundListener) {
    const status = await this.permissions.status("microphone");
    if (status !== "granted") throw new Error(`The microphone's permission is ${status}`);
    const close = await this.openSound(settings, listener);
    const lose = () => void end().then(() => listener.lost(new Error("The microphone was taken away")));
    const end = async () => {
      if (this.users.delete(lose)) await close();
    };
    this.users.add(lose);
    return end;
  }

  private async openSound(settings: SoundSettings, listener: SoundListener) {
    if (this.sound !== "desk") return play(await samplesOf(this.sound), listener);
    try {
      return await this.desk.open(settings, listener);
    } catch {
      // A desk without a microphone still shows what the phone does with speech.
      return play(await samplesOf("speech"), listener);
    }
  }
}

async function samplesOf(sound: Exclude<MicrophoneSound, "desk">) {
  if (sound === "silence") return new Float32Array(0);
  if (typeof sound !== "string") return sound;
  const response = await fetch(sound === "speech" ? twoSentences : sound);
  if (!response.ok) throw new Error(`There is no sound at ${response.url}`);
  const decoder = new OfflineAudioContext({ length: 1, sampleRate });
  return (await decoder.decodeAudioData(await response.arrayBuffer())).getChannelData(0);
}

/** Hands the samples over as time passes, as a microphone would. */
function play(sound: Float32Array, listener: SoundListener) {
  const start = performance.now();
  let position = 0;
  const hear = (length: number) => {
    const block = new Int16Array(length);
    sound
      .subarray(position, position + length)
      .forEach((sample, index) => (block[index] = Math.max(-32768, Math.min(32767, Math.round(sample * 32768)))));
    position += length;
    listener.samples(block);
  };
  const due = () => Math.floor(((performance.now() - start) * sampleRate) / 1000) - position;
  const timer = setInterval(() => {
    while (due() >= blockLength) hear(blockLength);
  }, 32);
  return async () => {
    clearInterval(timer);
    if (due() > 0) hear(due());
  };
}
