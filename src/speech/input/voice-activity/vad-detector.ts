import { withTimeLimit } from "../../../platform/time-limit.ts";
import { WorkerCalls } from "../../../platform/worker-calls.ts";
import type { DetectorReply, DetectorRequest, Heard } from "./voice-activity.worker.ts";

type Call = DetectorRequest extends infer R ? (R extends DetectorRequest ? Omit<R, "id" | "detector"> : never) : never;

/** Loading the library takes a second or two on a phone, a frame a millisecond. */
const answerLimit = 20_000;

/** The one worker in which all detectors live, since the library is slow to load. */
const worker = new WorkerCalls<DetectorRequest, DetectorReply>(
  "The voice activity detector",
  () => new Worker(new URL("./voice-activity.worker.ts", import.meta.url), { type: "module" }),
);
let lastDetector = 0;

/** Tells speech from silence in 16 kHz samples and cuts out finished utterances. */
export class VadDetector {
  private readonly id = ++lastDetector;
  private isReleased = false;

  private constructor() {}

  private async ask(call: Call, transfer: Transferable[] = []) {
    const answer = worker.ask({ detector: this.id, ...call }, transfer);
    return (await withTimeLimit(answer, answerLimit, `The voice activity detector (${call.type})`)).heard;
  }

  static async create(model: Uint8Array<ArrayBuffer>) {
    const detector = new VadDetector();
    await detector.ask({ type: "create", model }, [model.buffer]);
    return detector;
  }

  /** The samples are handed over, not copied. */
  async accept(samples: Int16Array<ArrayBuffer>): Promise<Heard> {
    return (await this.ask({ type: "accept", samples }, [samples.buffer]))!;
  }

  /** Ends an utterance in progress, so that it comes with the others. */
  async flush(): Promise<Heard> {
    return (await this.ask({ type: "flush" }))!;
  }

  async release() {
    if (this.isReleased) return;
    this.isReleased = true;
    await this.ask({ type: "release" });
  }
}
