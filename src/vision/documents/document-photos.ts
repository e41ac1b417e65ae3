import { print } from "../../core/print.ts";
import type { DocMachineParts, DocTextItem } from "./doc-machine-parts.ts";
import type { DocumentQuad } from "./document-quad.ts";
import { SheetPhotos } from "./sheet-photos.ts";

export type ReadDocument = { readonly items: readonly DocTextItem[]; readonly photoPath: string };

/** Takes a document's photo, cuts the document out and has it read. No photo stays behind but the one that is filed. */
export class DocumentPhotos extends SheetPhotos<DocMachineParts> {
  constructor(parts: DocMachineParts) {
    super(parts, { logName: "DocStateMachine", word: "文档", cutName: "cropped", expandRatio: 0 });
  }

  /** Nothing where there is no text. */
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
      const filed = await photos.moveFileToDirectory("ocr", path);
      const photoPath = filed ?? path;
      if (signal.aborted) {
        leftovers.add(photoPath);
        return undefined;
      }
      leftovers.delete(path);
      if (filed === undefined) {
        // The text has been read, and whoever waits for it shall have it: the photo stays where it is.
        print("移动文件到目标目录失败");
        this.log(() => "保存图片失败");
      } else print(() => `图像已成功保存到: ${filed}`);
      return { items, photoPath };
    } finally {
      for (const path of leftovers) await this.remove(path);
    }
  }
}
