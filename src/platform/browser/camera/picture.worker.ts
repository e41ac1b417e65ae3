import type { PhotoArguments, PictureSize } from "../../camera.ts";
import { i420Length, rgbaToI420, turnPlane, type I420Picture } from "./i420.ts";
import { photoLayout, portraitBox, portraitSize } from "./portrait-crop.ts";

/** A frame of the camera's track, or a bitmap of a playing video where the browser gives no frames. */
export type LivePicture = VideoFrame | ImageBitmap;
export type PictureTask =
  | { readonly id: number; readonly frame: LivePicture }
  | { readonly id: number; readonly photo: LivePicture | Blob; readonly options: PhotoArguments };
export type PictureAnswer = { readonly id: number } & (
  { readonly frame: I420Picture } | { readonly photo: Blob } | { readonly error: string }
);

let canvas: OffscreenCanvasRenderingContext2D | undefined;
/** Room for pictures that still have to be turned: the next one may be copied before the last one is done. */
const scratch: Uint8Array<ArrayBuffer>[] = [];

addEventListener("message", ({ data }: MessageEvent<PictureTask>) => {
  const picture = "frame" in data ? data.frame : data.photo;
  const work = "frame" in data ? frameOf(data.frame) : photoOf(data.photo, data.options);
  work
    .catch((error: unknown) => ({ error: String(error) }))
    .then((result) => {
      // The camera stops when too many of its frames stay open.
      if ("close" in picture) picture.close();
      postMessage({ id: data.id, ...result }, { transfer: "frame" in result ? [result.frame.buffer] : [] });
    }, reportError);
});

async function frameOf(picture: LivePicture): Promise<{ frame: I420Picture }> {
  if (picture instanceof VideoFrame && (picture.format === "I420" || picture.format === "NV12")) {
    return { frame: await copyYuv(picture) };
  }
  const whole = sizeOf(picture);
  const size = portraitSize(whole);
  if (canvas?.canvas.width !== size.width || canvas.canvas.height !== size.height) {
    canvas = new OffscreenCanvas(size.width, size.height).getContext("2d", { alpha: false, willReadFrequently: true })!;
  }
  canvas.drawImage(picture, (size.width - whole.width) / 2, (size.height - whole.height) / 2);
  return { frame: rgbaToI420(canvas.getImageData(0, 0, size.width, size.height).data, size) };
}

async function copyYuv(picture: VideoFrame): Promise<I420Picture> {
  const rotation = picture.rotation ?? 0;
  const rect = portraitBox(picture.visibleRect!, rotation);
  const length = i420Length(rect);
  const isReady = rotation === 0 && picture.format === "I420";
  const spare = isReady ? undefined : scratch.pop();
  const copied = spare && spare.length >= length ? spare : new Uint8Array(length);
  const layout = await picture.copyTo(copied, { rect });
  if (isReady) return { buffer: copied.buffer, width: rect.width, height: rect.height };

  const turned = new Uint8Array(length);
  const half = { width: rect.width / 2, height: rect.height / 2 };
  const [brightness, first, second] = layout as [PlaneLayout, PlaneLayout, PlaneLayout | undefined];
  const colours = second
    ? [first, second].map(({ offset, stride }) => ({ offset, rowStride: stride, pixelStride: 1, ...half }))
    : [0, 1].map((byte) => ({ offset: first.offset + byte, rowStride: first.stride, pixelStride: 2, ...half }));
  const planes = [{ offset: brightness.offset, rowStride: brightness.stride, pixelStride: 1, ...rect }, ...colours];
  let at = 0;
  for (const plane of planes) {
    turnPlane({ bytes: copied, ...plane }, rotation, turned, at);
    at += plane.width * plane.height;
  }
  scratch.push(copied);
  const isOnItsSide = rotation % 180 !== 0;
  return {
    buffer: turned.buffer,
    width: isOnItsSide ? rect.height : rect.width,
    height: isOnItsSide ? rect.width : rect.height,
  };
}

async function photoOf(source: LivePicture | Blob, options: PhotoArguments): Promise<{ photo: Blob }> {
  // A decoded file stands upright; a frame is turned by drawing it.
  const picture = source instanceof Blob ? await createImageBitmap(source) : source;
  const { width, height, drawn } = photoLayout(sizeOf(picture), {
    aspectRatio: options.cropToPreviewAspectRatio ? options.previewAspectRatio : null,
    longSide: options.maxWidth,
    shortSide: options.maxHeight,
  });
  const photo = new OffscreenCanvas(width, height);
  const context = photo.getContext("2d", { alpha: false })!;
  context.imageSmoothingQuality = options.supersampling ? "high" : "low";
  context.drawImage(picture, drawn.x, drawn.y, drawn.width, drawn.height);
  picture.close();
  return { photo: await photo.convertToBlob({ type: "image/jpeg", quality: options.quality / 100 }) };
}

function sizeOf(picture: LivePicture): PictureSize {
  return picture instanceof VideoFrame ? { width: picture.displayWidth, height: picture.displayHeight } : picture;
}
