import { serveFunctions } from "../../platform/workers/serve-functions.ts";
import { drawPhoto, type JpegSize } from "./jpeg-size.ts";

/** Turned upright when the photo says how it was held. Nothing for what is no picture that this browser knows. */
const opened = (image: Blob) => createImageBitmap(image).catch(() => undefined);

const functions = {
  measure: async (image: Blob) => {
    const picture = await opened(image);
    if (!picture) return undefined;
    const size = { width: picture.width, height: picture.height };
    picture.close();
    return size;
  },
  toJpeg: async (image: Blob, size: JpegSize, quality: number) => {
    const picture = await opened(image);
    return picture && drawPhoto(picture, size).canvas.convertToBlob({ type: "image/jpeg", quality: quality / 100 });
  },
};
export type ImageFunctions = typeof functions;

serveFunctions(functions);
