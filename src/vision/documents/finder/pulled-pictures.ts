import { FramePull } from "../../../platform/frames/frame-pull.ts";
import type { SquarePicture } from "./square-picture.ts";

/** Longer than a camera is silent while it works. */
const patience = 1000;

/** Pulls live pictures out of the camera's worker. */
export class PulledPictures {
  private readonly frames: FramePull;

  constructor(port: MessagePort) {
    this.frames = new FramePull(port);
  }

  /** The newest one that wasn't given yet; nothing when none comes for a while. */
  async next(): Promise<SquarePicture | undefined> {
    const waiting = AbortSignal.timeout(patience);
    try {
      const request = { width: 640, height: 640, fit: "contain", format: "rgb" } as const;
      const { pixels, frame } = await this.frames.next(request, waiting);
      return { rgb: pixels, ...frame };
    } catch (error) {
      if (waiting.aborted) return undefined;
      throw error;
    }
  }

  close() {
    this.frames.close();
  }
}
