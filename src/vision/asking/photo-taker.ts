import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import type { CameraService } from "../camera/camera-service.ts";
import type { TakePictureOptions } from "../camera/photo-options.ts";

type PhotoTakerServices = {
  readonly camera: CameraService;
  readonly files: Files;
  readonly sounds: SoundPlayer;
};

const attempts = 3;
const betweenTries = 500;
const longestWait = 5000;

/** Takes photos for those who can't see whether one was taken. The signal says that nobody wants it any more. */
export class PhotoTaker {
  constructor(
    private readonly services: PhotoTakerServices,
    /** Who wants the photos, for the log. */
    private readonly owner: string,
    /** The preview's size, unless it says otherwise. */
    private readonly options?: () => TakePictureOptions,
  ) {}

  /** The photo's path, or nothing after three attempts. The file belongs to whoever asked. */
  async captureWithRetries(signal: AbortSignal): Promise<string | undefined> {
    const { camera, sounds } = this.services;
    for (let attempt = 1; attempt <= attempts && !signal.aborted; attempt++) {
      this.log(`尝试拍照，第 ${attempt} 次`);
      try {
        if (await camera.waitForInitialization()) {
          if (signal.aborted) break;
          const photo = await camera.takePicture(this.options?.());
          if (photo !== undefined && !signal.aborted) {
            this.log("拍照成功");
            sounds.playSound("shot");
            return photo;
          }
          if (photo !== undefined) await this.discard(photo);
          else this.log("拍照返回 null，尝试重新初始化");
        } else this.log("相机未就绪，等待后重试");
      } catch (error) {
        this.log(`拍照失败，第 ${attempt} 次: ${printed(error)}`);
      }
      if (signal.aborted || attempt === attempts) break;
      await this.openCameraAgain();
      await pause(betweenTries);
    }
    if (signal.aborted) this.log("页面已不可见，取消拍照");
    return undefined;
  }

  /** For photos that are wanted while the camera may still be starting. */
  async whenCameraIsReady() {
    const { camera } = this.services;
    if (camera.isCameraReady) return true;
    this.log("相机未就绪，等待初始化...");
    const { promise, resolve } = Promise.withResolvers<boolean>();
    const stopListening = camera.onChange(() => camera.isCameraReady && resolve(true));
    const timer = setTimeout(() => resolve(false), longestWait);
    const isReady = await promise;
    clearTimeout(timer);
    stopListening();
    this.log(isReady ? "相机已就绪，继续自动拍照" : "等待相机超时，自动拍照取消");
    return isReady;
  }

  /** Deletes a photo that nobody has taken over. */
  async discard(photo: string | undefined) {
    const { files } = this.services;
    if (photo === undefined || !files.exists(photo)) return;
    await files.delete(photo).catch((error: unknown) => this.log(`删除照片失败: ${printed(error)}`));
  }

  private async openCameraAgain() {
    try {
      await this.services.camera.initializeCamera();
    } catch (error) {
      this.log(`重新初始化相机失败: ${printed(error)}`);
    }
  }

  private log(line: string) {
    print(() => `${this.owner}: ${line}`);
  }
}
