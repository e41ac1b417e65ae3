import "../../fill-ins.ts";
import { AdtsOutputFormat, AudioSample, AudioSampleSource, BufferTarget, canEncodeAudio, Output } from "mediabunny";
import { InTurn } from "../../waiting/in-turn.ts";

export type AacSettings = { readonly sampleRate: number; readonly channelCount: number; readonly bitRate: number };

/** One recording's way through the worker: a start, samples, and an end that brings the file. */
export type EncoderRequest = { readonly recording: number } & (
  | { readonly type: "start"; readonly settings: AacSettings }
  | { readonly type: "samples"; readonly samples: Int16Array<ArrayBuffer> }
  | { readonly type: "finish" }
  | { readonly type: "drop" }
);
/** Without a file or an error it is a sign of life. */
export type EncoderReply = { readonly recording: number; readonly file?: ArrayBuffer; readonly error?: string };

/** At most this many samples go into the encoder at once. */
const pieceLength = 16_000;

class Recording {
  private readonly target = new BufferTarget();
  private readonly output = new Output({ format: new AdtsOutputFormat(), target: this.target });
  private readonly source: AudioSampleSource;
  private seconds = 0;

  constructor(
    private readonly id: number,
    private readonly settings: AacSettings,
  ) {
    this.source = new AudioSampleSource({ codec: "aac", bitrate: settings.bitRate });
    this.output.addAudioTrack(this.source);
  }

  async start() {
    const { bitRate: bitrate, channelCount: numberOfChannels, sampleRate } = this.settings;
    if (!(await canEncodeAudio("aac", { bitrate, numberOfChannels, sampleRate }))) {
      // 1 MB, so loaded only by browsers without an encoder of their own.
      (await import("@mediabunny/aac-encoder")).registerAacEncoder();
    }
    await this.output.start();
  }

  async add(samples: Int16Array<ArrayBuffer>) {
    const { channelCount, sampleRate } = this.settings;
    for (let at = 0; at < samples.length; at += pieceLength * channelCount) {
      const data = samples.subarray(at, at + pieceLength * channelCount);
      const sample = new AudioSample({
        data,
        format: "s16",
        numberOfChannels: channelCount,
        sampleRate,
        timestamp: this.seconds,
      });
      await this.source.add(sample);
      sample.close();
      reply({ recording: this.id });
      this.seconds += data.length / channelCount / sampleRate;
    }
  }

  async finish() {
    if (this.seconds === 0) {
      await this.output.cancel();
      return new ArrayBuffer(0);
    }
    await this.output.finalize();
    return this.target.buffer!;
  }

  drop() {
    return this.output.cancel();
  }
}

const recordings = new Map<number, Recording>();
const reply = (message: EncoderReply) => postMessage(message, { transfer: message.file ? [message.file] : [] });

async function answer(request: EncoderRequest) {
  const { recording: id } = request;
  if (request.type === "start") {
    const recording = new Recording(id, request.settings);
    recordings.set(id, recording);
    return recording.start();
  }
  const recording = recordings.get(id);
  if (!recording) return; // It failed, and its owner knows.
  if (request.type === "samples") return recording.add(request.samples);
  recordings.delete(id);
  if (request.type === "drop") return recording.drop();
  reply({ recording: id, file: await recording.finish() });
}

// One request after the other: samples must not overtake the start of their recording.
const requests = new InTurn();
onmessage = ({ data }: MessageEvent<EncoderRequest>) => {
  requests
    .do(() => answer(data))
    .catch((error: unknown) => {
      recordings.delete(data.recording);
      reply({ recording: data.recording, error: String(error) });
    });
};
