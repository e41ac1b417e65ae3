import type { PhotoArguments, PictureSize } from "../camera.ts";

const even = (value: number) => Math.floor(value / 2) * 2;

/** A picture that is wider than high is cut to 9:16 in its middle; any other stays whole. Even sides, as the colours need them. */
export function portraitSize({ width, height }: PictureSize): PictureSize {
  return { width: even(width > height ? (height * 9) / 16 : width), height: even(height) };
}

/** The same cut in a picture that still has to be turned clockwise by `rotation`: the part that counts, as it lies. */
export function portraitPart({ width, height, rotation }: PictureSize & { readonly rotation: number }) {
  const isOnItsSide = rotation % 180 !== 0;
  const size = portraitSize(isOnItsSide ? { width: height, height: width } : { width, height });
  const box = isOnItsSide ? { width: size.height, height: size.width } : size;
  return { x: even((width - box.width) / 2), y: even((height - box.height) / 2), ...box };
}

/** Where to draw an upright photo so that a canvas of `width` × `height` holds the part that is kept. */
export function photoLayout(photo: PictureSize, options: PhotoArguments) {
  const { cropToPreviewAspectRatio, previewAspectRatio, maxWidth, maxHeight } = options;
  const isCropped = cropToPreviewAspectRatio && previewAspectRatio;
  const shape = isCropped ? 1 / previewAspectRatio : photo.width > photo.height ? 9 / 16 : photo.width / photo.height;
  const keptWidth = Math.min(photo.width, photo.height * shape);
  const keptHeight = Math.min(photo.height, photo.width / shape);
  const scale = Math.min(1, (maxWidth ?? Infinity) / keptHeight, (maxHeight ?? Infinity) / keptWidth);
  const [width, height] = [Math.round(keptWidth * scale), Math.round(keptHeight * scale)];
  const drawn = { width: photo.width * scale, height: photo.height * scale };
  return { width, height, drawn: { x: (width - drawn.width) / 2, y: (height - drawn.height) / 2, ...drawn } };
}
