import { cutPicture } from "./cut-picture.ts";
import { portraitPart } from "./portrait-crop.ts";
import type { Snapshot } from "./snapshot.ts";

const quality = 0.95;

/** The upright frame in its own size, as "data:image/jpeg;base64,…". */
export async function encodeJpeg(snapshot: Snapshot): Promise<string> {
  const { image, x, y, width, height } = upright(snapshot);
  const canvas = new OffscreenCanvas(width, height);
  // The pixels come from memory and go there: the way over the graphics chip takes five times as long.
  const context = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
  context.putImageData(image, -x, -y);
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality });
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error("The picture can't be read"));
    reader.readAsDataURL(jpeg);
  });
}

/** A frame that lies upright already is used as it is. */
function upright(snapshot: Snapshot) {
  if (snapshot.rotation === 0) {
    return { image: new ImageData(snapshot.bytes, snapshot.width, snapshot.height), ...portraitPart(snapshot) };
  }
  const { width, height, pixels } = cutPicture(snapshot, { fit: "whole", format: "rgba" });
  return { image: new ImageData(new Uint8ClampedArray(pixels.buffer), width, height), x: 0, y: 0, width, height };
}
