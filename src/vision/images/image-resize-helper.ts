import { logOf } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { ImageWork } from "./image-work.ts";
import type { JpegSize } from "./jpeg-size.ts";

const log = logOf("ImageResizeHelper");

/** What a copy is made for. The quality goes from 1 to 100. */
export type ImagePreset = { readonly size: JpegSize; readonly quality: number };

/** Makes smaller copies of photos. */
export class ImageResizeHelper {
  constructor(
    private readonly files: Files,
    private readonly work: ImageWork,
  ) {}

  /** Nothing when the picture can't be opened. */
  async resizeImage(image: Blob, { size, quality }: ImagePreset): Promise<Blob | undefined> {
    try {
      return await this.work.toJpeg(image, size, quality);
    } catch (error) {
      log(() => `缩放失败: ${printed(error)}`);
      return undefined;
    }
  }

  /** Gives the copy, too, for who needs it at once; nothing when it can't be made. The target may be the source. */
  async resizeImageFile(target: string, { size, quality }: ImagePreset, source: string): Promise<Blob | undefined> {
    try {
      const jpeg = await this.work.toJpeg(await this.files.blob(source), size, quality);
      if (!jpeg) {
        log("缩放返回 null");
        return undefined;
      }
      await this.files.write(target, jpeg);
      log(() => `缩放成功 → ${target}`);
      return jpeg;
    } catch (error) {
      log(() => `缩放失败: ${printed(error)}`);
      return undefined;
    }
  }
}
