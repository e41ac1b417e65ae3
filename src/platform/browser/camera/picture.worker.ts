import type { PhotoArguments } from "../../camera.ts";
import { FramePull } from "../../frames/frame-pull.ts";
import { photoLayout } from "../../frames/portrait-crop.ts";
import { serveFunctions } from "../../workers/serve-functions.ts";

/**
 * In milliseconds. A silent camera is noticed elsewhere, and whoever wants the photo has a limit of their own: this one only
 * ends what nobody waits for any more.
 */
const frameLimit = 60_000;

const functions = {
  /** Crops, shrinks and compresses what the camera took; or what it shows next, where it takes no photos. */
  async toPhoto(source: Blob | MessagePort, options: PhotoArguments): Promise<Blob> {
    const picture = await createImageBitmap(source instanceof Blob ? source : await nextFrame(source));
    const { width, height, drawn } = photoLayout(picture, options);
    const photo = new OffscreenCanvas(width, height);
    const context = photo.getContext("2d", { alpha: false })!;
    context.imageSmoothingQuality = options.supersampling ? "high" : "low";
    context.drawImage(picture, drawn.x, drawn.y, drawn.width, drawn.height);
    picture.close();
    return photo.convertToBlob({ type: "image/jpeg", quality: options.quality / 100 });
  },
};
export type PictureFunctions = typeof functions;

serveFunctions(functions);

async function nextFrame(port: MessagePort) {
  const frames = new FramePull(port);
  try {
    const { pixels, width, height } = await frames.next(
      { fit: "whole", format: "rgba" },
      AbortSignal.timeout(frameLimit),
    );
    return new ImageData(new Uint8ClampedArray(pixels.buffer), width, height);
  } finally {
    frames.close();
  }
}
