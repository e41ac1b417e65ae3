import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";

export type ImageFileFormat = "jpeg" | "png" | "heic" | "unknown";

const headerLength = 12;
const heicBrands = ["heic", "heix", "hevc", "mif1"];

/** Tells pictures apart by how their files begin, whatever they are called. */
export class ImageFormatHelper {
  constructor(private readonly files: Files) {}

  async detectImageFormat(path: string): Promise<ImageFileFormat> {
    try {
      const header = String.fromCharCode(...(await this.files.read(path, { start: 0, end: headerLength })));
      if (header.startsWith("\xff\xd8\xff")) return "jpeg";
      if (header.startsWith("\x89PNG\r\n\x1a\n")) return "png";
      return header.slice(4, 8) === "ftyp" && heicBrands.includes(header.slice(8)) ? "heic" : "unknown";
    } catch (error) {
      print(() => `ImageFormatHelper: read header failed: ${printed(error)}`);
      return "unknown";
    }
  }
}
