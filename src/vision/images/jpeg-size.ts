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
