import { TimeLimitError, withTimeLimit } from "../../waiting/time-limit.ts";
import type { AacSettings, EncoderReply, EncoderRequest } from "./aac-encoder.worker.ts";

/** Takes the samples of one recording and gives its file. */
export type AacRecording = {
  add(samples: Int16Array<ArrayBuffer>): void;
  /** The AAC file in ADTS frames; empty when there were no samples. */
  finish(): Promise<Uint8Array<ArrayBuffer>>;
  drop(): void;
};

/** It encodes while it records, and gives a sign after each piece: one that is silent for so long hangs … */
const silenceLimit = 20_000;
/** … unless it is still being loaded, which ends with the first piece: a busy phone or a slow network takes long for it. */
const loadLimit = 60_000;

/** Encodes AAC in a worker of its own, which starts with the first recording. */
export class AacEncoder {
  private worker: Worker | undefined;
  private signs = 0;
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
        return this.whileAlive(file.promise);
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
    const recording = ++this.lastRecording;
    this.send({ recording, type: "start", settings });
    this.send({ recording, type: "samples", samples: new Int16Array(1024) });
    // Nobody waits for this one: however long it takes, it must not end what is recorded meanwhile.
    this.send({ recording, type: "finish" });
  }

  /** One that hangs holds up all recordings that come after it. */
  private async whileAlive<T>(file: Promise<T>): Promise<T> {
    for (;;) {
      const { signs } = this;
      try {
        return await withTimeLimit(file, signs === 0 ? loadLimit : silenceLimit, "The AAC encoder");
      } catch (error) {
        if (!(error instanceof TimeLimitError)) throw error;
        if (this.signs !== signs) continue;
        this.end(error.message);
        throw error;
      }
    }
  }

  private send(request: EncoderRequest, transfer: Transferable[] = []) {
    this.worker ??= this.open();
    this.worker.postMessage(request, transfer);
  }

  private open() {
    const worker = new Worker(new URL("./aac-encoder.worker.ts", import.meta.url), { type: "module" });
    this.signs = 0;
    worker.onmessage = ({ data: { recording, file, error } }: MessageEvent<EncoderReply>) => {
      this.signs++;
      if (!file && error === undefined) return;
      const waiting = this.waiting.get(recording);
      this.waiting.delete(recording);
      if (file) waiting?.resolve(new Uint8Array(file));
      else waiting?.reject(new Error(error));
    };
    worker.onerror = (event) => this.end(`The AAC encoder broke down: ${event.message}`);
    return worker;
  }

  /** The next recording gets a new worker. */
  private end(reason: string) {
    this.worker?.terminate();
    this.worker = undefined;
    for (const { reject } of this.waiting.values()) reject(new Error(reason));
    this.waiting.clear();
  }
}
