import { pictureSide } from "./model-cells.ts";

/** What the finder looks at: a whole upright picture, scaled to fit into 640 × 640, in its middle, black around it. */
export type SquarePicture = {
  /** Three bytes a pixel. */
  readonly rgb: Uint8Array<ArrayBuffer>;
  /** Of the picture before it was scaled. */
  readonly width: number;
  readonly height: number;
};

/** The place of a picture within its square. */
export function placeInSquare({ width, height }: { readonly width: number; readonly height: number }) {
  const scale = Math.min(pictureSide / width, pictureSide / height);
  return { scale, left: (pictureSide - width * scale) / 2, top: (pictureSide - height * scale) / 2 };
}

/** Nothing for what is no readable picture. */
export async function squarePhoto(photo: Blob): Promise<SquarePicture | undefined> {
  // One that says how it was held is turned upright here.
  const bitmap = await createImageBitmap(photo).catch(() => undefined);
  if (!bitmap) return undefined;
  const picture = squareOf(bitmap);
  bitmap.close();
  return picture;
}

export function squareOf(picture: ImageBitmap | OffscreenCanvas): SquarePicture {
  const { width, height } = picture;
  const { scale, left, top } = placeInSquare(picture);
  const canvas = new OffscreenCanvas(pictureSide, pictureSide);
  const context = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, Math.floor(left), Math.floor(top), Math.round(width * scale), Math.round(height * scale));
  return { rgb: withoutAlpha(context.getImageData(0, 0, pictureSide, pictureSide).data), width, height };
}

function withoutAlpha(rgba: Uint8ClampedArray) {
  const rgb = new Uint8Array((rgba.length / 4) * 3);
  for (let from = 0, to = 0; from < rgba.length; from += 4, to += 3) {
    rgb[to] = rgba[from]!;
    rgb[to + 1] = rgba[from + 1]!;
    rgb[to + 2] = rgba[from + 2]!;
  }
  return rgb;
}
