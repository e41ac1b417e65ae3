import type { LensDirection, PictureSize } from "../../../platform/camera.ts";
import { fitPicture, sameSize, type Painter, type PainterAnimation } from "./painter.ts";

type Corner = { readonly x: number; readonly y: number };
/** First, second, third and fourth corner, as parts of the frame from 0 to 1. */
export type Outline = readonly [Corner, Corner, Corner, Corner];
export type ScanState = "none" | "detected" | "recognizing" | "confirmed";

export type OutlinePainterData = {
  readonly outlines: readonly Outline[];
  readonly imageSize: PictureSize;
  readonly lensDirection: LensDirection;
  readonly hidden: boolean;
  readonly showScanHighlight: boolean;
  readonly scanState: ScanState;
  readonly highlightProgress: PainterAnimation;
};

/** Outlines of what was found in the live picture, with a light that runs along them while it is being read. */
export class OutlinePainter implements Painter {
  constructor(private readonly data: OutlinePainterData) {}

  get animation() {
    return this.data.highlightProgress;
  }

  paint(canvas: CanvasRenderingContext2D, size: PictureSize) {
    const { outlines, imageSize, lensDirection, hidden, showScanHighlight, scanState, highlightProgress } = this.data;
    if (hidden || outlines.length === 0) return;
    const { left, top, scale } = fitPicture(imageSize, size, "cover");
    const place = ({ x, y }: Corner): Corner => {
      const placed = left + x * imageSize.width * scale;
      // The front camera's picture is shown as in a mirror.
      return { x: lensDirection === "front" ? size.width - placed : placed, y: top + y * imageSize.height * scale };
    };
    canvas.lineWidth = 5;
    canvas.lineCap = canvas.lineJoin = "round";
    for (const [first, second, third, fourth] of outlines) {
      const corners = [first, second, fourth, third].map(place);
      const path = new Path2D();
      for (const { x, y } of corners) path.lineTo(x, y);
      path.closePath();
      canvas.strokeStyle = "#fff";
      canvas.stroke(path);
      const length = lengthAround(corners);
      if (!showScanHighlight || scanState !== "recognizing" || length <= 0) continue;
      const segment = Math.min(Math.max(0.2 * length, 20), length);
      canvas.save();
      canvas.strokeStyle = "rgb(103 194 58)";
      // One dash a round: past the end it goes on at the beginning.
      canvas.setLineDash([segment, length - segment]);
      canvas.lineDashOffset = -(highlightProgress.value % 1) * length;
      canvas.stroke(path);
      canvas.restore();
    }
  }

  shouldRepaint(previous: Painter): boolean {
    if (!(previous instanceof OutlinePainter)) return true;
    const { imageSize, ...now } = this.data;
    const before = previous.data;
    const keys = Object.keys(now) as (keyof typeof now)[];
    return !sameSize(imageSize, before.imageSize) || keys.some((key) => now[key] !== before[key]);
  }
}

function lengthAround(corners: readonly Corner[]) {
  return corners.reduce((sum, { x, y }, at) => {
    const next = corners[(at + 1) % corners.length]!;
    return sum + Math.hypot(next.x - x, next.y - y);
  }, 0);
}
