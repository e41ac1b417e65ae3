/** An upright picture: three or four bytes a pixel, row by row. */
export type Picture = {
  readonly width: number;
  readonly height: number;
  readonly pixels: Uint8Array<ArrayBuffer>;
};

/** In a larger photo no further letter can be read. */
const longestSide = 2400;

/** A photo's pixels, turned upright as its file says. */
export async function openPicture(file: Blob): Promise<Picture> {
  const photo = await createImageBitmap(file);
  const scale = Math.min(1, longestSide / Math.max(photo.width, photo.height));
  const width = Math.max(1, Math.round(photo.width * scale));
  const height = Math.max(1, Math.round(photo.height * scale));
  const canvas = new OffscreenCanvas(width, height).getContext("2d", { alpha: false, willReadFrequently: true })!;
  // What is transparent would turn black, and black writing on it disappear.
  canvas.fillStyle = "#fff";
  canvas.fillRect(0, 0, width, height);
  canvas.imageSmoothingQuality = "high";
  canvas.drawImage(photo, 0, 0, width, height);
  photo.close();
  return { width, height, pixels: new Uint8Array(canvas.getImageData(0, 0, width, height).data.buffer) };
}
