import type { PictureSize } from "../camera.ts";

export type FrameBox = PictureSize & { readonly x: number; readonly y: number };

export type FrameRequest = {
  readonly width?: number;
  readonly height?: number;
  /**
   * "whole": in its own shape, at most as large as asked for. "contain": exactly as large, with black around it.
   * "cover": exactly as large, its edges cut.
   */
  readonly fit: "whole" | "contain" | "cover";
  /** Only this part, in the pixels of the upright frame. */
  readonly region?: FrameBox;
  /** Three or four bytes a pixel, or the brightness and then the two colours at half the size (full-range BT.601). */
  readonly format: "rgb" | "rgba" | "i420";
  /** A frame that somebody keeps, in place of the newest one. */
  readonly id?: number;
};

export type FramePicture = PictureSize & {
  readonly id: number;
  /** When the camera showed it, in milliseconds since the epoch. */
  readonly time: number;
  readonly pixels: Uint8Array<ArrayBuffer>;
  /** The size of the upright frame. */
  readonly frame: PictureSize;
  /** The part of the frame that is shown … */
  readonly region: FrameBox;
  /** … and where it lies in the picture. */
  readonly drawn: FrameBox;
};

/** Where something found in the picture lies in the frame. */
export function toFramePoint({ region, drawn }: Pick<FramePicture, "region" | "drawn">, x: number, y: number) {
  return {
    x: region.x + ((x - drawn.x) * region.width) / drawn.width,
    y: region.y + ((y - drawn.y) * region.height) / drawn.height,
  };
}

/** What an engine asks through its port, and what it hears. */
export type PullMessage = { readonly pull: number; readonly request: FrameRequest } | { readonly calledOff: number };
export type PullAnswer = { readonly pull: number } & (
  { readonly picture: FramePicture } | { readonly error: { readonly name: string; readonly message: string } }
);
