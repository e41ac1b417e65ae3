import type { CameraDescription, CameraOptions, Cameras, PhotoArguments } from "../../camera.ts";
import { cameraChannels } from "../../camera.ts";
import { PlatformError, type MethodChannels } from "../../channels.ts";
import type { Files } from "../../stores/files.ts";
import { BrowserCamera } from "./browser-camera.ts";
import type { CameraMedia } from "./camera-media.ts";
import { PictureWork } from "./picture-work.ts";

/** Cameras as tracks of the browser, and the channels of the one that is open. */
export class BrowserCameras implements Cameras {
  private current?: BrowserCamera;
  private readonly work = new PictureWork();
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
    channels.provideEvents(cameraChannels.imageStream, (send, fail) => this.opened().startFrames(send, fail));
  }

  available() {
    return this.media.available();
  }

  async open(camera: CameraDescription, options: CameraOptions) {
    this.current = await BrowserCamera.open(await this.media.open(camera, options), this.work);
    return this.current;
  }

  private opened() {
    if (!this.current) throw new PlatformError("CameraClosed", "No camera is open");
    return this.current;
  }

  private async takePicture(options: PhotoArguments) {
    const photo = await this.opened().takePhoto(options);
    const path = `${this.files.temporaryDirectory}/camera/${Date.now()}_${++this.photos}.jpg`;
    await this.files.write(path, photo);
    return path;
  }
}
