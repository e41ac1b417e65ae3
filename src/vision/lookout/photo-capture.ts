import { makeDeviceException } from "../../core/app-exception.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { CameraService } from "../camera/camera-service.ts";

type Camera = Pick<CameraService, "isInitialized" | "initializeCamera" | "waitForInitialization" | "takePicture">;

const attempts = 3;

/** Takes the photo that a command doesn't bring. */
export class PhotoCapture {
  constructor(private readonly camera: Camera) {}

  /** The photo's path. Fails when no attempt gives one. */
  async captureWithRetries(signal: AbortSignal): Promise<string> {
    let cause: unknown;
    for (let attempt = 1; attempt <= attempts; attempt++) {
      signal.throwIfAborted();
      print(() => `尝试拍照，第 ${attempt} 次`);
      try {
        await this.ensureCameraReady();
        const photo = await this.camera.takePicture();
        if (photo !== undefined) {
          print("拍照成功");
          return photo;
        }
        cause = undefined;
        print("拍照返回null，尝试重新初始化相机");
      } catch (error) {
        cause = error;
        print(() => `拍照失败，第 ${attempt} 次尝试: ${printed(error)}`);
        if (attempt === attempts) break;
      }
      await this.initialiseAgain();
    }
    print(cause ? "拍照重试次数已达上限，放弃" : "拍照失败，返回null");
    throw makeDeviceException("设备无法拍照", {
      code: "CAMERA_TAKE_PICTURE_EXCEPTION",
      ...(cause !== undefined && { detail: printed(cause), underlying: cause }),
    });
  }

  private async ensureCameraReady() {
    try {
      if (!this.camera.isInitialized) {
        print("相机未初始化，正在初始化...");
        await this.camera.initializeCamera();
      }
      if (!(await this.camera.waitForInitialization())) throw new Error("相机控制器初始化失败");
      print("相机初始化完成");
    } catch (error) {
      print(() => `相机初始化失败: ${printed(error)}`);
      const detail = String(error);
      throw makeDeviceException("相机初始化失败", { code: "CAMERA_NOT_AVAILABLE", detail, underlying: error });
    }
  }

  private async initialiseAgain() {
    try {
      await this.camera.initializeCamera();
      await this.camera.waitForInitialization();
    } catch (error) {
      print(() => `重新初始化相机失败: ${printed(error)}`);
    }
  }
}
