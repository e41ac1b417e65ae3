import type { PictureSize } from "../../../platform/camera.ts";

/** Draws one set of data. When the data changes, a screen hands over another painter. */
export interface Painter {
  paint(canvas: CanvasRenderingContext2D, size: PictureSize): void;
  shouldRepaint(previous: Painter): boolean;
  /** Tells when something moves that no new painter comes for. */
  readonly animation?: PainterAnimation;
}

/** Its value grows without bound. */
export interface PainterAnimation {
  readonly value: number;
  onTick(listener: () => void): () => void;
}

export type Box = { readonly left: number; readonly top: number; readonly width: number; readonly height: number };

export function sameSize(one: PictureSize, other: PictureSize) {
  return one.width === other.width && one.height === other.height;
}

/** Fits a picture into an area, centred: so that it covers it, or so that all of it is seen. */
export function fitPicture(picture: PictureSize, area: PictureSize, how: "cover" | "contain") {
  const choose = how === "cover" ? Math.max : Math.min;
  const scale = choose(area.width / picture.width, area.height / picture.height);
  const left = (area.width - picture.width * scale) / 2;
  const top = (area.height - picture.height * scale) / 2;
  return {
    scale,
    left,
    top,
    place: (box: Box): Box => ({
      left: left + box.left * scale,
      top: top + box.top * scale,
      width: box.width * scale,
      height: box.height * scale,
    }),
  };
}
