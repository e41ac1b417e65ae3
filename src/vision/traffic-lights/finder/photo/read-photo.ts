import { jpegSize } from "../../../images/jpeg-size.ts";

/** What a phone can hold beside the picture itself. A larger photo is read smaller. */
const mostPixels = 50_000_000;
const stripHeight = 640;
/** The longer side of the picture that is shown. */
const shownSide = 1600;

/**
 * Opens a photo once, upright as it was held: its pixels for the search, and a small one to show. `pause` lets other work of
 * this thread go on between two strips.
 */
export async function readPhoto(photo: Blob, pause: <T>(work: () => T) => Promise<T>) {
  const bitmap = await createImageBitmap(photo).catch((error: unknown) => {
    throw new Error("无法解码相册图片像素", { cause: error });
  });
  try {
    const { width, height } = jpegSize(bitmap, { mostPixels });
    const shown = jpegSize({ width, height }, { longSide: shownSide, shortSide: 0 });
    const preview = await createImageBitmap(bitmap, {
      resizeWidth: shown.width,
      resizeHeight: shown.height,
      resizeQuality: "medium",
    });
    const rgba = new Uint8ClampedArray(width * height * 4);
    const canvas = new OffscreenCanvas(width, Math.min(height, stripHeight));
    const context = canvas.getContext("2d", { willReadFrequently: true })!;
    for (let top = 0; top < height; top += canvas.height) {
      const rows = Math.min(canvas.height, height - top);
      await pause(() => {
        context.clearRect(0, 0, width, canvas.height);
        context.drawImage(bitmap, 0, -top, width, height);
        rgba.set(context.getImageData(0, 0, width, rows).data, top * width * 4);
      });
    }
    return { picture: { rgba, width, height }, preview };
  } finally {
    bitmap.close();
  }
}
