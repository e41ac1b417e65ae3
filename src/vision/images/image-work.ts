import type { ImageAnswer, ImageTask } from "./image.worker.ts";
import type { ImageSize, JpegSize } from "./jpeg-size.ts";

type Waiting = { resolve: (answer: ImageAnswer) => void; reject: (error: Error) => void };

/** Opens, shrinks and compresses pictures away from the page's own thread, in one worker that stays. */
export class ImageWork {
  private worker: Worker | undefined;
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  /** Saves the first picture the wait for the worker. */
  warmUp() {
    this.worker ??= this.start();
  }

  /** Nothing for what is no readable picture. */
  async measure(image: Blob): Promise<ImageSize | undefined> {
    const answer = await this.ask({ id: ++this.lastId, image });
    return "size" in answer ? answer.size : undefined;
  }

  /** An upright copy. Nothing for what is no readable picture. */
  async toJpeg(image: Blob, size: JpegSize, quality: number): Promise<Blob | undefined> {
    const answer = await this.ask({ id: ++this.lastId, image, jpeg: { size, quality } });
    return "size" in answer ? answer.jpeg : undefined;
  }

  private async ask(task: ImageTask) {
    this.warmUp();
    const { promise, resolve, reject } = Promise.withResolvers<ImageAnswer>();
    this.waiting.set(task.id, { resolve, reject });
    this.worker!.postMessage(task);
    return promise;
  }

  private start() {
    const worker = new Worker(new URL("./image.worker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data }: MessageEvent<ImageAnswer>) => {
      const asked = this.waiting.get(data.id);
      this.waiting.delete(data.id);
      if ("error" in data) asked?.reject(new Error(data.error));
      else asked?.resolve(data);
    };
    worker.onerror = ({ message }) => {
      // One that can't be loaded would leave everybody waiting; the next task tries a new one.
      for (const { reject } of this.waiting.values()) reject(new Error(`Image worker: ${message}`));
      this.waiting.clear();
      worker.terminate();
      this.worker = undefined;
    };
    return worker;
  }
}
