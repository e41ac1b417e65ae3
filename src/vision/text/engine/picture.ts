import { drawPhoto } from "../../images/jpeg-size.ts";

/** An upright picture: three or four bytes a pixel, row by row. */
export type Picture = {
  readonly width: number;
  readonly height: number;
  readonly pixels: Uint8Array<ArrayBuffer>;
};

/** In a larger photo no further letter can be read. */
const largest = { longSide: 2400, shortSide: 0 };

/** A photo's pixels, turned upright as its file says. */
export async function openPicture(file: Blob): Promise<Picture> {
  const context = drawPhoto(await createImageBitmap(file), largest, { willReadFrequently: true });
  const { width, height } = context.canvas;
  return { width, height, pixels: new Uint8Array(context.getImageData(0, 0, width, height).data.buffer) };
}
