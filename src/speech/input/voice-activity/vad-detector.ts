import { FunctionWorker } from "../../../platform/workers/function-worker.ts";
import type { DetectorFunctions, Heard } from "./voice-activity.worker.ts";

/** The one worker in which all detectors live, since the library is slow to load: a second or two on a phone. */
const worker = new FunctionWorker<DetectorFunctions>(
  "The voice activity detector",
  () => new Worker(new URL("./voice-activity.worker.ts", import.meta.url), { type: "module" }),
  { limit: 20_000 },
);
/** A busy phone takes long for the library. What is said meanwhile waits for it, and would be lost with it. */
const loadLimit = 60_000;
let lastDetector = 0;
/** As long after the last detector the library's 70 MB are given back. */
const idleLimit = 60_000;
const open = new Set<VadDetector>();
let idle: ReturnType<typeof setTimeout> | undefined;

/** Tells speech from silence in 16 kHz samples and cuts out finished utterances. */
export class VadDetector {
  private readonly id = ++lastDetector;
  private isReleased = false;

  private constructor() {}

  /** The next detector needn't wait for the library. */
  static get isLoaded() {
    return worker.isRunning;
  }

  static async create(model: Uint8Array<ArrayBuffer>) {
    const detector = new VadDetector();
    clearTimeout(idle);
    open.add(detector);
    try {
      await worker.with({ transfer: [model.buffer], limit: loadLimit }).create(detector.id, model);
    } catch (error) {
      detector.leave();
      throw error;
    }
    return detector;
  }

  /** The samples are handed over, not copied. */
  accept(samples: Int16Array<ArrayBuffer>): Promise<Heard> {
    return worker.with({ transfer: [samples.buffer] }).accept(this.id, samples);
  }

  /** Ends an utterance in progress, so that it comes with the others. */
  flush(): Promise<Heard> {
    return worker.call.flush(this.id);
  }

  async release() {
    if (this.isReleased) return;
    this.isReleased = true;
    try {
      await worker.call.release(this.id);
    } finally {
      this.leave();
    }
  }

  /** One that listens in silence for long keeps the worker. */
  private leave() {
    open.delete(this);
    if (open.size > 0) return;
    clearTimeout(idle);
    idle = setTimeout(() => worker.end(), idleLimit);
  }
}
