import type { PictureSource, SquarePicture } from "./square-picture.ts";

/** What the camera's worker is asked and what it answers. */
type PullRequest = {
  readonly pull: number;
  readonly request: {
    readonly width: number;
    readonly height: number;
    readonly fit: "contain";
    readonly format: "rgb";
  };
};
type PullAnswer = { readonly pull: number } & (
  | { readonly picture: { readonly pixels: Uint8Array<ArrayBuffer>; readonly frame: Omit<SquarePicture, "rgb"> } }
  | { readonly error: { readonly message: string } }
);

/** Longer than a camera is silent while it works. */
const patience = 1000;

/** Pulls live pictures out of the camera's worker, one at a time: who is slow misses some, and none pile up. */
export class PulledPictures implements PictureSource {
  private lastPull = 0;
  /** Also one that was asked for in vain: it comes once the camera does. */
  private wanted: PromiseWithResolvers<SquarePicture | undefined> | undefined;

  constructor(private readonly port: MessagePort) {
    port.onmessage = ({ data }: MessageEvent<PullAnswer>) => {
      if ("picture" in data) {
        const { pixels, frame } = data.picture;
        this.wanted?.resolve({ rgb: pixels, width: frame.width, height: frame.height });
      } else this.wanted?.reject(new Error(data.error.message));
      this.wanted = undefined;
    };
    port.addEventListener("close", () => this.wanted?.reject(new Error("The camera's worker has gone")));
  }

  next() {
    if (!this.wanted) {
      this.wanted = Promise.withResolvers();
      const request = { width: 640, height: 640, fit: "contain", format: "rgb" } as const;
      this.port.postMessage({ pull: ++this.lastPull, request } satisfies PullRequest);
    }
    const silence = Promise.withResolvers<undefined>();
    const timer = setTimeout(silence.resolve, patience);
    return Promise.race([this.wanted.promise, silence.promise]).finally(() => clearTimeout(timer));
  }

  close() {
    this.port.postMessage("closed");
    this.port.close();
    this.wanted?.resolve(undefined);
  }
}
