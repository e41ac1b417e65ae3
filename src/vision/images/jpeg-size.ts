export type ImageSize = { readonly width: number; readonly height: number };

/** How large a copy becomes. It is never larger than its original, and keeps its shape. */
export type JpegSize =
  | { readonly mostPixels: number }
  /** It still covers a frame of these sides, lying or standing as the picture does: a long page stays readable. */
  | { readonly longSide: number; readonly shortSide: number };

export function jpegSize({ width, height }: ImageSize, wanted: JpegSize): ImageSize {
  const scale =
    "mostPixels" in wanted
      ? Math.sqrt(wanted.mostPixels / (width * height))
      : Math.max(wanted.longSide / Math.max(width, height), wanted.shortSide / Math.min(width, height));
  const side = (length: number) => Math.max(1, Math.round(length * Math.min(1, scale)));
  return { width: side(width), height: side(height) };
}

/** A copy of a photo, which is closed. */
export function drawPhoto(photo: ImageBitmap, size: JpegSize, settings: CanvasRenderingContext2DSettings = {}) {
  const { width, height } = jpegSize(photo, size);
  const context = new OffscreenCanvas(width, height).getContext("2d", { ...settings, alpha: false })!;
  // What is transparent would turn black, and black writing on it disappear.
  context.fillStyle = "#fff";
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = "high";
  context.drawImage(photo, 0, 0, width, height);
  photo.close();
  return context;
}
