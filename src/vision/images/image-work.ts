import { WorkerCalls } from "../../platform/worker-calls.ts";
import type { ImageAnswer, ImageTask } from "./image.worker.ts";
import type { ImageSize, JpegSize } from "./jpeg-size.ts";

/** Opens, shrinks and compresses pictures away from the page's own thread, in one worker that stays. */
export class ImageWork {
  private readonly worker = new WorkerCalls<ImageTask, ImageAnswer>(
    "The image worker",
    () => new Worker(new URL("./image.worker.ts", import.meta.url), { type: "module" }),
  );

  /** Saves the first picture the wait for the worker. */
  warmUp() {
    this.worker.warmUp();
  }

  /** Nothing for what is no readable picture. */
  async measure(image: Blob): Promise<ImageSize | undefined> {
    const answer = await this.worker.ask({ image });
    return "size" in answer ? answer.size : undefined;
  }

  /** An upright copy. Nothing for what is no readable picture. */
  async toJpeg(image: Blob, size: JpegSize, quality: number): Promise<Blob | undefined> {
    const answer = await this.worker.ask({ image, jpeg: { size, quality } });
    return "size" in answer ? answer.jpeg : undefined;
  }
}
