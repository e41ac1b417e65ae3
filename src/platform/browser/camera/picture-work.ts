import type { PhotoArguments } from "../../camera.ts";
import type { I420Picture } from "./i420.ts";
import type { LivePicture, PictureAnswer, PictureTask } from "./picture.worker.ts";

type Waiting = { resolve: (answer: PictureAnswer) => void; reject: (error: Error) => void };

/** Copies, turns, crops and compresses pictures away from the page's own thread. */
export class PictureWork {
  private worker?: Worker;
  private waiting = new Map<number, Waiting>();
  private lastId = 0;

  /** Takes the frame: it is closed when its turn is over. */
  async toI420(frame: LivePicture): Promise<I420Picture> {
    const answer = await this.ask({ id: ++this.lastId, frame }, [frame]);
    return (answer as { frame: I420Picture }).frame;
  }

  async toPhoto(photo: LivePicture | Blob, options: PhotoArguments): Promise<Blob> {
    const answer = await this.ask({ id: ++this.lastId, photo, options }, photo instanceof Blob ? [] : [photo]);
    return (answer as { photo: Blob }).photo;
  }

  private ask(task: PictureTask, transfer: Transferable[]) {
    this.worker ??= this.start();
    return new Promise<PictureAnswer>((resolve, reject) => {
      this.waiting.set(task.id, { resolve, reject });
      this.worker!.postMessage(task, transfer);
    });
  }

  private start() {
    const worker = new Worker(new URL("./picture.worker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data }: MessageEvent<PictureAnswer>) => {
      const asked = this.waiting.get(data.id);
      this.waiting.delete(data.id);
      if ("error" in data) asked?.reject(new Error(data.error));
      else asked?.resolve(data);
    };
    worker.onerror = (event) => {
      // One that can't be loaded would leave everybody waiting; the next task tries a new one.
      for (const { reject } of this.waiting.values()) reject(new Error(`Picture worker: ${event.message}`));
      this.waiting.clear();
      worker.terminate();
      delete this.worker;
    };
    return worker;
  }
}
