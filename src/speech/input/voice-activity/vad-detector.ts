import { withTimeLimit } from "../../../platform/time-limit.ts";
import type { DetectorReply, DetectorRequest, Heard } from "./voice-activity.worker.ts";

type Call = DetectorRequest extends infer R
  ? R extends DetectorRequest
    ? Omit<R, "call" | "detector">
    : never
  : never;

/** Loading the library takes a second or two on a phone, a frame a millisecond. */
const answerLimit = 20_000;

/** The one worker in which all detectors live. It starts with the first and stays, since the library is slow to load. */
class DetectorWorker {
  private worker: Worker | undefined;
  private lastCall = 0;
  private readonly waiting = new Map<number, PromiseWithResolvers<Heard | undefined>>();

  ask(detector: number, request: Call, transfer: Transferable[] = []) {
    this.worker ??= this.open();
    const call = ++this.lastCall;
    const answer = Promise.withResolvers<Heard | undefined>();
    this.waiting.set(call, answer);
    this.worker.postMessage({ call, detector, ...request }, transfer);
    return withTimeLimit(answer.promise, answerLimit, `The voice activity detector (${request.type})`);
  }

  private open() {
    const worker = new Worker(new URL("./voice-activity.worker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data: { call, heard, error } }: MessageEvent<DetectorReply>) => {
      const answer = this.waiting.get(call);
      this.waiting.delete(call);
      if (error === undefined) answer?.resolve(heard);
      else answer?.reject(new Error(error));
    };
    worker.onerror = (event) => {
      // The next detector gets a new worker.
      this.worker = undefined;
      worker.terminate();
      const error = new Error(`The voice activity detector broke down: ${event.message}`);
      for (const { reject } of this.waiting.values()) reject(error);
      this.waiting.clear();
    };
    return worker;
  }
}

const worker = new DetectorWorker();
let lastDetector = 0;

/** Tells speech from silence in 16 kHz samples and cuts out finished utterances. */
export class VadDetector {
  private readonly id = ++lastDetector;
  private isReleased = false;

  private constructor() {}

  static async create(model: Uint8Array<ArrayBuffer>) {
    const detector = new VadDetector();
    await worker.ask(detector.id, { type: "create", model }, [model.buffer]);
    return detector;
  }

  /** The samples are handed over, not copied. */
  async accept(samples: Int16Array<ArrayBuffer>): Promise<Heard> {
    return (await worker.ask(this.id, { type: "accept", samples }, [samples.buffer]))!;
  }

  /** Ends an utterance in progress, so that it comes with the others. */
  async flush(): Promise<Heard> {
    return (await worker.ask(this.id, { type: "flush" }))!;
  }

  async release() {
    if (this.isReleased) return;
    this.isReleased = true;
    await worker.ask(this.id, { type: "release" });
  }
}
