import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { PictureSize } from "../../platform/camera.ts";

/** The bounds hold for a picture that lies on its long side, though photos stand upright. */
export type TakePictureOptions = {
  readonly quality?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly supersampling: boolean;
  readonly cropToPreviewAspectRatio: boolean;
};

export const usualPhotoQuality = 95;

export function printTakePictureOptions(options: TakePictureOptions) {
  const { quality = usualPhotoQuality, maxWidth, maxHeight, supersampling, cropToPreviewAspectRatio } = options;
  return (
    `TakePictureOptions(quality: ${quality}, maxWidth: ${printed(maxWidth)}, maxHeight: ${printed(maxHeight)}, ` +
    `supersampling: ${supersampling}, cropToPreviewAspectRatio: ${cropToPreviewAspectRatio})`
  );
}

/** A photo as large as the preview, or as the camera makes it. */
export function photoOptionsFor(previewSize: PictureSize | undefined): TakePictureOptions {
  return {
    quality: usualPhotoQuality,
    ...(previewSize && { maxWidth: Math.trunc(previewSize.width), maxHeight: Math.trunc(previewSize.height) }),
    supersampling: true,
    cropToPreviewAspectRatio: true,
  };
}

export const photoResolutionPresets = { max: { label: "最大" } } as const;

export const PhotoCaptureConfig = {
  /** The largest photo that the camera makes. */
  getTakePictureOptions(): TakePictureOptions {
    print(
      () =>
        `[PhotoCaptureConfig] getTakePictureOptions: resolution=max, maxWidth=null, maxHeight=null, quality=${usualPhotoQuality}`,
    );
    return photoOptionsFor(undefined);
  },
};
