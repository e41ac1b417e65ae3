import type { PhotoArguments } from "../../camera.ts";
import { WorkerCalls } from "../../worker-calls.ts";
import type { I420Picture } from "./i420.ts";
import type { LivePicture, PictureAnswer, PictureTask } from "./picture.worker.ts";

/** Copies, turns, crops and compresses pictures away from the page's own thread. */
export class PictureWork {
  private readonly worker = new WorkerCalls<PictureTask, PictureAnswer>(
    "The picture worker",
    () => new Worker(new URL("./picture.worker.ts", import.meta.url), { type: "module" }),
  );

  /** Takes the frame: it is closed when its turn is over. */
  async toI420(frame: LivePicture): Promise<I420Picture> {
    return ((await this.worker.ask({ frame }, [frame])) as { frame: I420Picture }).frame;
  }

  async toPhoto(photo: LivePicture | Blob, options: PhotoArguments): Promise<Blob> {
    const answer = await this.worker.ask({ photo, options }, photo instanceof Blob ? [] : [photo]);
    return (answer as { photo: Blob }).photo;
  }
}
