import type { AacSettings, EncoderReply, EncoderRequest } from "./aac-encoder.worker.ts";

/** Takes the samples of one recording and gives its file. */
export type AacRecording = {
  add(samples: Int16Array<ArrayBuffer>): void;
  /** The AAC file in ADTS frames; empty when there were no samples. */
  finish(): Promise<Uint8Array<ArrayBuffer>>;
  drop(): void;
};

/** Encodes AAC in a worker of its own, which starts with the first recording. */
export class AacEncoder {
  private worker: Worker | undefined;
  private lastRecording = 0;
  private readonly waiting = new Map<number, PromiseWithResolvers<Uint8Array<ArrayBuffer>>>();

  start(settings: AacSettings): AacRecording {
    const recording = ++this.lastRecording;
    const file = Promise.withResolvers<Uint8Array<ArrayBuffer>>();
    file.promise.catch(() => {}); // A failure is heard by whoever finishes the recording.
    this.waiting.set(recording, file);
    this.send({ recording, type: "start", settings });
    return {
      add: (samples) => this.send({ recording, type: "samples", samples }, [samples.buffer]),
      finish: () => {
        this.send({ recording, type: "finish" });
        return file.promise;
      },
      drop: () => {
        this.waiting.delete(recording);
        this.send({ recording, type: "drop" });
      },
    };
  }

  /** Loads what is slow to load, so that the first recording's end is not kept waiting. */
  warmUp(settings: AacSettings) {
    if (this.worker) return;
    const recording = this.start(settings);
    recording.add(new Int16Array(1024));
    recording.finish().catch(() => {});
  }

  private send(request: EncoderRequest, transfer: Transferable[] = []) {
    this.worker ??= this.open();
    this.worker.postMessage(request, transfer);
  }

  private open() {
    const worker = new Worker(new URL("./aac-encoder.worker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data: { recording, file, error } }: MessageEvent<EncoderReply>) => {
      const waiting = this.waiting.get(recording);
      this.waiting.delete(recording);
      if (file) waiting?.resolve(new Uint8Array(file));
      else waiting?.reject(new Error(error));
    };
    worker.onerror = (event) => {
      // The next recording gets a new worker.
      this.worker = undefined;
      worker.terminate();
      for (const { reject } of this.waiting.values()) reject(new Error(`The AAC encoder broke down: ${event.message}`));
      this.waiting.clear();
    };
    return worker;
  }
}
