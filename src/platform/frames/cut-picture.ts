import { layOutFrame } from "./frame-layout.ts";
import type { FramePicture, FrameRequest } from "./frame-request.ts";
import { rgbaToI420 } from "./i420.ts";
import { scalePixels } from "./scale-pixels.ts";
import { uprightSize, type Snapshot } from "./snapshot.ts";

const opaqueBlack = 0xff000000;

/** The picture that an engine has asked for. */
export function cutPicture(snapshot: Snapshot, request: FrameRequest): Omit<FramePicture, "id" | "time"> {
  const frame = uprightSize(snapshot);
  const layout = layOutFrame(frame, request);
  const { width, height, region, drawn } = layout;
  const channels = request.format === "rgb" ? 3 : 4;
  const pixels = new Uint8Array(width * height * channels);
  if (channels === 4) new Uint32Array(pixels.buffer).fill(opaqueBlack);
  scalePixels(snapshot, region, drawn, { pixels, width, channels });
  if (request.format !== "i420") return { ...layout, frame, pixels };
  const { buffer } = rgbaToI420(new Uint8ClampedArray(pixels.buffer), { width, height });
  return { ...layout, frame, pixels: new Uint8Array(buffer) };
}
