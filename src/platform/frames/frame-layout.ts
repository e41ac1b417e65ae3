import type { PictureSize } from "../camera.ts";
import type { FrameBox, FrameRequest } from "./frame-request.ts";

type Layout = PictureSize & { readonly region: FrameBox; readonly drawn: FrameBox };

/** Which part of the upright frame goes where in a picture of what size. */
export function layOutFrame(frame: PictureSize, request: FrameRequest): Layout {
  const region = withinFrame(frame, request.region ?? { x: 0, y: 0, ...frame });
  const { fit, format } = request;
  const scaleTo = (side: number | undefined, length: number) => (side === undefined ? undefined : side / length);
  const scales = [scaleTo(request.width, region.width), scaleTo(request.height, region.height)].filter(
    (scale) => scale !== undefined,
  );
  const scale = fit === "cover" ? Math.max(...scales) : Math.min(...scales);
  // The colours of such a picture have half its size.
  const whole = (length: number) =>
    format === "i420" ? Math.max(2, Math.round(length / 2) * 2) : Math.max(1, Math.round(length));

  if (fit === "whole" || scales.length === 0) {
    const shrunk = scales.length === 0 ? 1 : Math.min(1, scale);
    const size = { width: whole(region.width * shrunk), height: whole(region.height * shrunk) };
    return { ...size, region, drawn: { x: 0, y: 0, ...size } };
  }
  const width = whole(request.width ?? region.width * scale);
  const height = whole(request.height ?? region.height * scale);
  if (fit === "cover") {
    const shown = { width: width / scale, height: height / scale };
    const x = region.x + (region.width - shown.width) / 2;
    const y = region.y + (region.height - shown.height) / 2;
    return { width, height, region: { x, y, ...shown }, drawn: { x: 0, y: 0, width, height } };
  }
  const drawn = { width: Math.round(region.width * scale), height: Math.round(region.height * scale) };
  const x = Math.floor((width - drawn.width) / 2);
  const y = Math.floor((height - drawn.height) / 2);
  return { width, height, region, drawn: { x, y, ...drawn } };
}

function withinFrame(frame: PictureSize, { x, y, width, height }: FrameBox): FrameBox {
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  const region = {
    x: left,
    y: top,
    width: Math.min(frame.width, x + width) - left,
    height: Math.min(frame.height, y + height) - top,
  };
  if (!(region.width >= 1 && region.height >= 1)) throw new RangeError("Nothing of the frame lies in this region");
  return region;
}
