import type { PictureSize } from "../camera.ts";

/** Three tight planes in one buffer: brightness, then the two colours at half the size. */
export type I420Picture = PictureSize & { readonly buffer: ArrayBuffer };

/** Full-range BT.601, as the readers of the frames turn it back. The sides must be even. */
export function rgbaToI420(rgba: Uint8ClampedArray<ArrayBuffer>, { width, height }: PictureSize): I420Picture {
  const pixels = new Uint32Array(rgba.buffer, rgba.byteOffset, width * height);
  const bytes = new Uint8Array((width * height * 3) / 2);
  for (let at = 0; at < pixels.length; at++) {
    const pixel = pixels[at]!;
    bytes[at] = (77 * (pixel & 255) + 150 * ((pixel >> 8) & 255) + 29 * ((pixel >> 16) & 255) + 128) >> 8;
  }
  let u = width * height;
  let v = (u * 5) / 4;
  for (let row = 0; row < height; row += 2) {
    for (let at = row * width, end = at + width; at < end; at += 2) {
      const pixel = pixels[at]!;
      const red = pixel & 255;
      const green = (pixel >> 8) & 255;
      const blue = (pixel >> 16) & 255;
      // Pure blue and pure red round up to 256, which a byte would take for 0.
      bytes[u++] = Math.min(255, ((-43 * red - 85 * green + 128 * blue + 128) >> 8) + 128);
      bytes[v++] = Math.min(255, ((128 * red - 107 * green - 21 * blue + 128) >> 8) + 128);
    }
  }
  return { buffer: bytes.buffer, width, height };
}
