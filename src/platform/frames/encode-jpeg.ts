import { cutPicture } from "./cut-picture.ts";
import type { Snapshot } from "./snapshot.ts";

const quality = 0.95;

/** The upright frame in its own size, as "data:image/jpeg;base64,…". */
export async function encodeJpeg(snapshot: Snapshot): Promise<string> {
  const { width, height, pixels } = cutPicture(snapshot, { fit: "whole", format: "rgba" });
  const canvas = new OffscreenCanvas(width, height);
  const picture = new ImageData(new Uint8ClampedArray(pixels.buffer), width, height);
  canvas.getContext("2d", { alpha: false })!.putImageData(picture, 0, 0);
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality });
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error("The picture can't be read"));
    reader.readAsDataURL(jpeg);
  });
}
