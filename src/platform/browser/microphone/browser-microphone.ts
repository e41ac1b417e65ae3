/*
 * Builds two kinds of recorder over one sound source. The file recorder feeds samples into an AAC
 * recording while they arrive and writes the file at the stop; the stream recorder hands the raw
 * bytes to its listener and can be used once. In both, the function that opening the source
 * returns is what ends the sound.
 */
import type { Files } from "../../stores/files.ts";
import type { FileRecorder, Microphone, StreamRecorder, StreamRecorderListener } from "../../sound/microphone.ts";
import type { AacEncoder, AacRecording } from "./aac-encoder.ts";
import type { SoundSource } from "./sound-source.ts";

const fileSettings = { autoGain: true, echoCancel: true, noiseSuppress: true };
const fileQuality = { sampleRate: 16000, channelCount: 1, bitRate: 64000 };

export class BrowserMicrophone implements Microphone {
  constructor(
    private readonly sound: SoundSource,
    private readonly encoder: AacEncoder,
    private readonly files: Files,
  ) {}

  /** The same microphone with another sound. */
  hearing(sound: SoundSource) {
    return new BrowserMicrophone(sound, this.encoder, this.files);
  }

  /** Encodes while it records, so that the file is there soon after the stop. */
  createFileRecorder(): FileRecorder {
    let running: { path: string; recording: AacRecording; switchOff: () => Promise<void> } | undefined;
    return {
      open: async () => {},
      start: async (path, lost = () => {}) => {
        if (running) throw new Error("This recorder is recording already");
        const recording = this.encoder.start(fileQuality);
        try {
          const switchOff = await this.sound.open(fileSettings, {
            samples: (samples) => recording.add(samples),
            lost: () => lost(),
          });
          running = { path, recording, switchOff };
        } catch (error) {
          // The encoder was started before the microphone, so a microphone that fails to open must
          // not leave its recording behind.
          recording.drop();
          throw error;
        }
      },
      stop: async (microphoneOff = () => {}) => {
        if (!running) return undefined;
        const { path, recording, switchOff } = running;
        // Cleared before the first wait: a second stop then finds nothing to do, and a new start
        // need not wait for this file.
        running = undefined;
        // The source delivers its last samples before this resolves. Finishing the recording
        // earlier would cut off the end.
        await switchOff();
        microphoneOff();
        const file = await recording.finish();
        if (file.length === 0) return undefined;
        await this.files.write(path, file);
        return path;
      },
    };
  }

  createStreamRecorder(): StreamRecorder {
    // What is streamed is usually encoded afterwards.
    this.warmUp();
    return new SoundStream(this.sound);
  }

  warmUp() {
    this.encoder.warmUp(fileQuality);
  }
}

class SoundStream implements StreamRecorder {
  private listener: StreamRecorderListener | undefined;
  /**
   * Never cleared, which limits the recorder to one use. As a promise it also lets a stop wait for
   * a microphone that is still opening.
   */
  private opening: Promise<() => Promise<void>> | undefined;

  constructor(private readonly sound: SoundSource) {}

  async start(settings: Parameters<StreamRecorder["start"]>[0], listener: StreamRecorderListener) {
    if (this.opening) throw new Error("This recorder has been used already");
    this.listener = listener;
    this.opening = this.sound.open(settings, {
      // The whole buffer goes out, so each block of samples has to fill its own.
      samples: ({ buffer }) => this.listener?.frame(new Uint8Array(buffer)),
      lost: (error) => {
        this.listener?.error(error);
        this.end();
      },
    });
    await this.opening;
  }

  async stop() {
    // start() passes on a failed opening; here it only means that there is nothing to switch off.
    const switchOff = await this.opening?.catch(() => undefined);
    await switchOff?.();
    this.end();
  }

  async cancel() {
    const { listener } = this;
    // Frames and errors that still come during the stop are swallowed, but the end is still told.
    if (listener) this.listener = { frame: () => {}, error: () => {}, done: () => listener.done() };
    await this.stop();
  }

  dispose() {
    return this.cancel();
  }

  private end() {
    const { listener } = this;
    // Forgotten before it is told, so that a lost microphone followed by a stop gives one done,
    // not two.
    this.listener = undefined;
    listener?.done();
  }
}
