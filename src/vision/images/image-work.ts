import { FunctionWorker } from "../../platform/workers/function-worker.ts";
import type { ImageFunctions } from "./image.worker.ts";
import type { ImageSize, JpegSize } from "./jpeg-size.ts";

const ordinaryLimit = 20_000;
/** Somebody's own photos may have a hundred megapixels, and a slow phone opens them all the same. */
export const patienceWithLargePhotos = 60_000;

/** Opens, shrinks and compresses pictures away from the page's own thread, in one worker that stays. */
export class ImageWork {
  private readonly worker = new FunctionWorker<ImageFunctions>(
    "The image worker",
    () => new Worker(new URL("./image.worker.ts", import.meta.url), { type: "module" }),
    { limit: ordinaryLimit },
  );

  /** Saves the first picture the wait for the worker. */
  warmUp() {
    this.worker.warmUp();
  }

  /** Nothing for what is no readable picture. */
  measure(image: Blob): Promise<ImageSize | undefined> {
    return this.worker.call.measure(image);
  }

  /** An upright copy. Nothing for what is no readable picture. */
  toJpeg(image: Blob, size: JpegSize, quality: number, limit = ordinaryLimit): Promise<Blob | undefined> {
    return this.worker.with({ limit }).toJpeg(image, size, quality);
  }
}
