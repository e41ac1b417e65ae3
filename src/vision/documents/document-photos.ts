import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { TakePictureOptions } from "../camera/photo-options.ts";
import type { DocMachineParts, DocTextItem } from "./doc-machine-parts.ts";
import type { DocumentQuad } from "./document-quad.ts";

const photoOptions: TakePictureOptions = {
  maxWidth: 2560,
  maxHeight: 1440,
  supersampling: true,
  cropToPreviewAspectRatio: true,
};
const mostTries = 3;

export type ReadDocument = { readonly items: readonly DocTextItem[]; readonly photoPath: string };

const log = (line: () => string) => print(() => `DocStateMachine: ${line()}`);

/** Takes a document's photo, cuts the document out and has it read. No photo stays behind but the one that is filed. */
export class DocumentPhotos {
  constructor(private readonly parts: Pick<DocMachineParts, "camera" | "detection" | "reader" | "files" | "photos">) {}

  async take(signal: AbortSignal): Promise<string | undefined> {
    const { camera } = this.parts;
    for (let attempt = 1; attempt <= mostTries && !signal.aborted; attempt++) {
      print(() => `尝试拍照，第 ${attempt} 次`);
      try {
        if (!(await camera.waitForInitialization())) {
          print("相机未就绪，尝试初始化");
          await camera.initializeCamera();
          if (!(await camera.waitForInitialization())) {
            print("相机初始化失败");
            continue;
          }
        }
        if (signal.aborted) return undefined;
        const path = await camera.takePicture(photoOptions);
        if (path !== undefined && signal.aborted) await this.remove(path);
        else if (path !== undefined) {
          print("拍照成功");
          return path;
        } else if (!signal.aborted) {
          print("拍照返回null，尝试重新初始化相机");
          await camera.initializeCamera();
        }
      } catch (error) {
        print(() => `拍照失败，第 ${attempt} 次尝试: ${printed(error)}`);
        if (attempt === mostTries) print("拍照重试次数已达上限，放弃");
      }
    }
    print("拍照失败，返回null");
    return undefined;
  }

  /** Nothing where there is no text, or where the photo could not be kept. */
  async read(photo: string, preview: readonly DocumentQuad[], signal: AbortSignal): Promise<ReadDocument | undefined> {
    const { reader, photos } = this.parts;
    const leftovers = new Set([photo]);
    try {
      const [quad] = await this.findAgain(photo, preview);
      if (signal.aborted) return undefined;
      const cut = quad && (await this.cutOut(photo, quad, leftovers));
      if (signal.aborted) return undefined;
      const path = cut ?? photo;
      const items = await reader.recognizeDocumentText(path, signal);
      if (signal.aborted || items.length === 0) return undefined;
      const photoPath = await photos.moveFileToDirectory("ocr", path);
      if (photoPath === undefined) {
        print("移动文件到目标目录失败");
        log(() => "保存图片失败");
        return undefined;
      }
      leftovers.delete(path);
      if (signal.aborted) {
        leftovers.add(photoPath);
        return undefined;
      }
      print(() => `图像已成功保存到: ${photoPath}`);
      return { items, photoPath };
    } finally {
      for (const path of leftovers) await this.remove(path);
    }
  }

  /** The hand has moved on since the live picture. */
  private async findAgain(photo: string, preview: readonly DocumentQuad[]) {
    if (preview.length === 0) return preview;
    try {
      const quads = await this.parts.detection.detectFromFile(photo);
      if (quads.length > 0) {
        log(() => "高清照片重新检测成功，使用新角点");
        return quads;
      }
      log(() => "高清照片重新检测无结果，使用预览帧角点");
    } catch (error) {
      log(() => `高清照片重新检测失败: ${printed(error)}，使用预览帧角点`);
    }
    return preview;
  }

  private async cutOut(photo: string, quad: DocumentQuad, leftovers: Set<string>) {
    const { detection, files } = this.parts;
    log(() => "开始文档裁切...");
    const target = `${files.temporaryDirectory}/cropped_${Date.now()}.jpg`;
    leftovers.add(target);
    const cut = await detection.cropDocument(photo, target, quad);
    if (cut === undefined) log(() => "文档裁切返回空，使用原始图片");
    else log(() => `文档裁切成功, 输出: ${cut}`);
    return cut;
  }

  private async remove(path: string) {
    try {
      await this.parts.files.delete(path);
    } catch (error) {
      log(() => `删除原始图片失败: ${printed(error)}`);
    }
  }
}
