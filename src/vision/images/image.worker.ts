import { jpegSize, type ImageSize, type JpegSize } from "./jpeg-size.ts";

export type ImageTask = {
  readonly id: number;
  readonly image: Blob;
  /** Without it only the size is wanted. */
  readonly jpeg?: { readonly size: JpegSize; readonly quality: number };
};
export type ImageAnswer = { readonly id: number } & (
  | { readonly size: ImageSize; readonly jpeg?: Blob }
  /** What came is no picture that this browser knows. */
  | { readonly isUnreadable: true }
  | { readonly error: string }
);

addEventListener("message", ({ data }: MessageEvent<ImageTask>) => {
  work(data)
    .catch((error: unknown) => ({ error: String(error) }))
    .then((result) => postMessage({ id: data.id, ...result }), reportError);
});

async function work({ image, jpeg }: ImageTask) {
  // A photo that says how it was held is turned upright here.
  const picture = await createImageBitmap(image).catch(() => undefined);
  if (!picture) return { isUnreadable: true };
  const size = { width: picture.width, height: picture.height };
  if (!jpeg) {
    picture.close();
    return { size };
  }
  const { width, height } = jpegSize(size, jpeg.size);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d", { alpha: false })!;
  // What is transparent would turn black, and black writing on it disappear.
  context.fillStyle = "#fff";
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  return { size, jpeg: await canvas.convertToBlob({ type: "image/jpeg", quality: jpeg.quality / 100 }) };
}
