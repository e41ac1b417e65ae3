import type { PictureSource, SquarePicture } from "./square-picture.ts";

/** What goes to the camera's worker for each picture that is wanted. */
export type PictureRequest = { readonly side: 640; readonly format: "rgb" };
const request: PictureRequest = { side: 640, format: "rgb" };

/** Longer than a camera is silent while it works. */
const patience = 1000;

/** Pulls pictures out of another worker, one at a time: who is slow misses some, and none pile up. */
export class PulledPictures implements PictureSource {
  private wanted: PromiseWithResolvers<SquarePicture | undefined> | undefined;

  constructor(private readonly port: MessagePort) {
    port.onmessage = ({ data }: MessageEvent<SquarePicture | undefined>) => {
      this.wanted?.resolve(data);
      this.wanted = undefined;
    };
  }

  next() {
    // One that was asked for in vain is still on its way.
    if (!this.wanted) {
      this.wanted = Promise.withResolvers();
      this.port.postMessage(request);
    }
    const silence = Promise.withResolvers<undefined>();
    const timer = setTimeout(silence.resolve, patience);
    return Promise.race([this.wanted.promise, silence.promise]).finally(() => clearTimeout(timer));
  }

  close() {
    this.port.close();
    this.wanted?.resolve(undefined);
    this.wanted = undefined;
  }
}
