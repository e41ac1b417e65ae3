import type { CameraDescription, CameraOptions, Cameras, PhotoArguments } from "../../camera.ts";
import { cameraChannels, cameraLimits } from "../../camera.ts";
import { PlatformError, type MethodChannels } from "../../channels.ts";
import { WorkerFrames } from "../../frames/worker-frames.ts";
import type { Files } from "../../stores/files.ts";
import { FunctionWorker } from "../../workers/function-worker.ts";
import { BrowserCamera } from "./browser-camera.ts";
import type { CameraMedia } from "./camera-media.ts";
import type { PictureFunctions } from "./picture.worker.ts";

const pictureIdleLimit = 30_000;

/** Cameras as tracks of the browser, and the channels of the one that is open. */
export class BrowserCameras implements Cameras {
  readonly frames = new WorkerFrames();
  private current: BrowserCamera | undefined;
  /** Of the camera that is open. */
  private closing = new AbortController();
  private readonly pictures = new FunctionWorker<PictureFunctions>(
    "The picture worker",
    () => new Worker(new URL("./picture.worker.ts", import.meta.url), { type: "module" }),
    { limit: cameraLimits.compression, idleLimit: pictureIdleLimit },
  );
  private photos = 0;

  constructor(
    private readonly media: CameraMedia,
    channels: MethodChannels,
    private readonly files: Files,
  ) {
    channels.provide(cameraChannels.options, {
      takePictureWithOptions: (options: PhotoArguments) => this.takePicture(options),
    });
    channels.provide(cameraChannels.lowLight, { getExposureInfo: () => this.current?.exposureInfo() });
  }

  available() {
    return this.media.available();
  }

  async open(description: CameraDescription, options: CameraOptions) {
    const closing = new AbortController();
    const camera = await BrowserCamera.open(await this.media.open(description, options), this.media.aperture, () => {
      closing.abort(new PlatformError("CameraClosed", "The camera was closed"));
      if (this.current !== camera) return;
      this.current = undefined;
      this.frames.show(undefined);
    });
    this.current = camera;
    this.closing = closing;
    this.frames.show(camera);
    return camera;
  }

  private async takePicture(options: PhotoArguments) {
    // One that was pulled away would only be waited for.
    if (this.current?.track.readyState !== "live") throw new PlatformError("CameraClosed", "No camera is open");
    const photo = await this.compress(await this.current.takePhoto(), options);
    const path = `${this.files.temporaryDirectory}/camera/${Date.now()}_${++this.photos}.jpg`;
    await this.files.write(path, photo);
    return path;
  }

  private compress(photo: Blob | undefined, options: PhotoArguments) {
    if (photo) return this.pictures.call.toPhoto(photo, options);
    const port = this.frames.connect();
    // Its frames would only come once it is open again, and the next photo waits for this one.
    return this.pictures.with({ transfer: [port], signal: this.closing.signal }).toPhoto(port, options);
  }
}
