import { watchOtherEnd } from "../workers/watch-other-end.ts";
import type { FramePicture, FrameRequest, PullAnswer, PullMessage } from "./frame-request.ts";

/**
 * An engine's view of the camera, in its own worker. The page gets the port from the camera and hands it over; it stays good
 * when the camera is closed and opened again.
 */
export class FramePull {
  private lastPull = 0;
  private endReason: string | undefined;
  private readonly waiting = new Map<number, PromiseWithResolvers<FramePicture>>();
  private readonly stopWatching: () => void;

  constructor(private readonly port: MessagePort) {
    this.stopWatching = watchOtherEnd(port, () => this.end("The camera's worker has gone"));
    port.onmessage = ({ data }: MessageEvent<PullAnswer>) => {
      const asked = this.waiting.get(data.pull);
      if ("picture" in data) asked?.resolve(data.picture);
      else if ("error" in data) asked?.reject(Object.assign(new Error(data.error.message), { name: data.error.name }));
    };
  }

  /**
   * The newest frame that hasn't been answered here before, as soon as there is one; or the kept one with the `id`. Waits for
   * as long as the camera is closed.
   */
  async next(request: FrameRequest, signal?: AbortSignal): Promise<FramePicture> {
    signal?.throwIfAborted();
    if (this.endReason) throw new Error(this.endReason);
    const pull = ++this.lastPull;
    const asked = Promise.withResolvers<FramePicture>();
    const callOff = () => {
      this.port.postMessage({ calledOff: pull } satisfies PullMessage);
      asked.reject(signal!.reason);
    };
    this.waiting.set(pull, asked);
    signal?.addEventListener("abort", callOff);
    this.port.postMessage({ pull, request } satisfies PullMessage);
    try {
      return await asked.promise;
    } finally {
      this.waiting.delete(pull);
      signal?.removeEventListener("abort", callOff);
    }
  }

  close() {
    this.end("These frames were closed");
  }

  private end(reason: string) {
    if (this.endReason) return;
    this.endReason = reason;
    this.stopWatching();
    this.port.close();
    for (const { reject } of this.waiting.values()) reject(new Error(reason));
  }
}
