/*
 * Answers a method-channel call by encoding one whole PCM file as a single AAC recording and
 * writing the result. The answer is false, and nothing is written, when the encoder brings no
 * bytes.
 */
import type { MethodChannels } from "../../channels.ts";
import type { Files } from "../../stores/files.ts";
import type { AacEncoder } from "./aac-encoder.ts";

type Conversion = { pcmPath: string; aacPath: string; sampleRate: number; channelCount: number; bitRate: number };

/** Turns files of raw PCM into AAC files. */
export function provideAudioConverter(channels: MethodChannels, files: Files, encoder: AacEncoder) {
  channels.provide("audio_converter", {
    convertPcmToAac: async ({ pcmPath, aacPath, ...settings }: Conversion) => {
      const pcm = await files.read(pcmPath);
      const recording = encoder.start(settings);
      // The shift turns bytes into 16-bit samples and leaves out an odd last byte: 7 bytes give 3
      // samples.
      recording.add(new Int16Array(pcm.buffer, 0, pcm.byteLength >> 1));
      const aac = await recording.finish();
      if (aac.length === 0) return false;
      await files.write(aacPath, aac);
      return true;
    },
  });
}
