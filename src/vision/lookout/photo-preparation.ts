import type { AppFileRepository } from "../../conversations/photos/app-file-repository.ts";
import { toHdImagePath, toThumbnailImagePath } from "../../conversations/messages/image-file-variants.ts";
import { AppException, makeServiceException } from "../../core/app-exception.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { translateKey } from "../../core/language/translations.ts";
import type { Files } from "../../platform/stores/files.ts";
import { encodeBase64 } from "../../conversations/photos/encode-base64.ts";
import type { ImagePreset, ImageResizeHelper } from "../images/image-resize-helper.ts";

const recognitionImage: ImagePreset = { size: { longSide: 1344, shortSide: 756 }, quality: 95 };
const thumbnail: ImagePreset = { size: { longSide: 400, shortSide: 400 }, quality: 85 };

/** Files photos and makes of each what the service, the conversation and its list need. */
export class PhotoPreparation {
  /** By the photo's path, what is still written beside it. */
  private readonly copying = new Map<string, Promise<void>>();

  constructor(
    private readonly files: Files,
    private readonly repository: AppFileRepository,
    private readonly resizer: ImageResizeHelper,
  ) {}

  /** Takes the photo from where it is. Gives its path among the user's photos. */
  async filePhoto(source: string) {
    const path = await this.repository.moveFileToDirectory("lookout", source);
    if (path === undefined) {
      print("移动文件到目标目录失败");
      const detail = "存储文件到目标目录失败";
      throw new AppException("storageException", "SAVE_IMAGE_FAILED", translateKey("A00127"), { detail });
    }
    print(() => `原图已保存到: ${path}`);
    return path;
  }

  /** Gives the picture for the service as soon as there is one. It takes the photo's place, with the photo beside it. */
  async makeRecognitionImage(path: string): Promise<Blob> {
    const photo = await this.files.blob(path);
    const made = await this.resizer.resizeImage(photo, recognitionImage);
    if (!made) print("识别图生成失败，使用原图作为 fallback");
    const copies = this.keepCopies(path, photo, made).finally(() => this.copying.delete(path));
    this.copying.set(path, copies);
    return made ?? photo;
  }

  /** Nothing of a photo stays that no message shows. */
  async discard(path: string) {
    await this.copying.get(path);
    for (const one of [path, toHdImagePath(path), toThumbnailImagePath(path)]) {
      if (this.files.exists(one)) await this.files.delete(one);
    }
  }

  /** Through when nothing is written beside a photo any more. */
  async whenCopied() {
    await Promise.all(this.copying.values());
  }

  async encodeImageBase64(image: Blob) {
    try {
      return await encodeBase64(image);
    } catch (error) {
      print(() => `图片编码失败: ${printed(error)}`);
      throw makeServiceException(translateKey("A00127"), {
        code: "LOOKOUT_IMAGE_PREPROCESS_FAILED",
        detail: `图片编码失败: ${String(error)}`,
        underlying: error,
      });
    }
  }

  /** What nobody has to wait for. */
  private async keepCopies(path: string, photo: Blob, recognitionImage: Blob | undefined) {
    const hdPath = toHdImagePath(path);
    const small = await this.resizer.resizeImage(photo, thumbnail);
    try {
      // The photo itself can be read until its place is taken.
      await this.files.copy(path, hdPath);
      print(() => `原图已复制为 HD: ${hdPath}`);
      if (recognitionImage) await this.files.write(path, recognitionImage);
      print(() => `识别图已覆盖: ${path}`);
      if (small) await this.files.write(toThumbnailImagePath(path), small);
      print(small ? "缩略图已生成" : "缩略图生成失败，聊天列表将 fallback 到识别图");
    } catch (error) {
      print(() => `保存照片副本失败: ${printed(error)}`);
    }
  }
}
