import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { CameraService } from "../camera/camera-service.ts";
import type { TakePictureOptions } from "../camera/photo-options.ts";
import type { DocumentDetectionConfig, DocumentDetectionService } from "./document-detection-service.ts";
import type { DocumentQuad } from "./document-quad.ts";

export type SheetPhotoParts = {
  readonly camera: Pick<CameraService, "waitForInitialization" | "initializeCamera" | "takePicture">;
  readonly detection: Pick<DocumentDetectionService, "detectFromFile" | "cropDocument">;
  readonly files: Pick<Files, "temporaryDirectory" | "delete">;
};

/** What lies on the table. */
export type SheetKind = {
  /** Whose log it is. */
  readonly logName: string;
  readonly word: "文档" | "卡片";
  /** Of the file that it is cut into. */
  readonly cutName: string;
  /** By how much more is cut out. */
  readonly expandRatio: number;
  readonly detection?: DocumentDetectionConfig;
};

const photoOptions: TakePictureOptions = {
  maxWidth: 2560,
  maxHeight: 1440,
  supersampling: true,
  cropToPreviewAspectRatio: true,
};
const mostTries = 3;

/** Takes the photo of a sheet or a card, finds it there, and cuts it out. */
export class SheetPhotos<Parts extends SheetPhotoParts> {
  constructor(
    protected readonly parts: Parts,
    private readonly kind: SheetKind,
  ) {}

  protected log(line: () => string) {
    print(() => `${this.kind.logName}: ${line()}`);
  }

  /** Nothing after three tries, or when nobody wants it any more. */
  async take(signal: AbortSignal): Promise<string | undefined> {
    const { camera } = this.parts;
    for (let attempt = 1; attempt <= mostTries && !signal.aborted; attempt++) {
      this.log(() => `尝试拍照，第 ${attempt} 次`);
      try {
        if (!(await camera.waitForInitialization())) {
          this.log(() => "相机未就绪，尝试初始化");
          await camera.initializeCamera();
          if (!(await camera.waitForInitialization())) {
            this.log(() => "相机初始化失败");
            continue;
          }
        }
        if (signal.aborted) return undefined;
        const path = await camera.takePicture(photoOptions);
        if (path !== undefined && signal.aborted) await this.remove(path);
        else if (path !== undefined) {
          this.log(() => "拍照成功");
          return path;
        } else if (!signal.aborted) {
          this.log(() => "拍照返回null，尝试重新初始化相机");
          await camera.initializeCamera();
        }
      } catch (error) {
        this.log(() => `拍照失败，第 ${attempt} 次尝试: ${printed(error)}`);
        if (attempt === mostTries) this.log(() => "拍照重试次数已达上限，放弃");
      }
    }
    this.log(() => "拍照失败，返回null");
    return undefined;
  }

  /** The hand has moved on since the live picture. */
  async findAgain(photo: string, preview: readonly DocumentQuad[]) {
    if (preview.length === 0) return preview;
    try {
      const quads = await this.parts.detection.detectFromFile(photo, this.kind.detection);
      if (quads.length > 0) {
        this.log(() => "高清照片重新检测成功，使用新角点");
        return quads;
      }
      this.log(() => "高清照片重新检测无结果，使用预览帧角点");
    } catch (error) {
      this.log(() => `高清照片重新检测失败: ${printed(error)}，使用预览帧角点`);
    }
    return preview;
  }

  /** The path of a new file, which also stands among the leftovers. Nothing when it could not be cut out. */
  async cutOut(photo: string, quad: DocumentQuad, leftovers: Set<string>) {
    const { detection, files } = this.parts;
    const { word, cutName, expandRatio } = this.kind;
    this.log(() => `开始${word}裁切...`);
    const target = `${files.temporaryDirectory}/${cutName}_${Date.now()}.jpg`;
    leftovers.add(target);
    const cut = await detection.cropDocument(photo, target, quad, expandRatio);
    if (cut === undefined) this.log(() => `${word}裁切返回空，使用原始图片`);
    else this.log(() => `${word}裁切成功, 输出: ${cut}`);
    return cut;
  }

  async remove(path: string) {
    try {
      await this.parts.files.delete(path);
    } catch (error) {
      this.log(() => `删除原始图片失败: ${printed(error)}`);
    }
  }
}
