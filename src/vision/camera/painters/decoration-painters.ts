import type { PictureSize } from "../../../platform/camera.ts";
import type { Painter } from "./painter.ts";

export class CheckMarkPainter implements Painter {
  constructor(
    private readonly color: string,
    private readonly strokeWidth: number,
  ) {}

  paint(canvas: CanvasRenderingContext2D, { width, height }: PictureSize) {
    canvas.strokeStyle = this.color;
    canvas.lineWidth = this.strokeWidth;
    canvas.lineCap = canvas.lineJoin = "round";
    canvas.beginPath();
    canvas.moveTo(0.15 * width, 0.55 * height);
    canvas.lineTo(0.45 * width, 0.85 * height);
    canvas.lineTo(0.9 * width, 0.2 * height);
    canvas.stroke();
  }

  shouldRepaint(previous: Painter): boolean {
    return !(previous instanceof CheckMarkPainter) || previous.color !== this.color;
  }
}

/** A vertical line as wide as its area. */
export class DashedLinePainter implements Painter {
  constructor(private readonly color: string) {}

  paint(canvas: CanvasRenderingContext2D, { width, height }: PictureSize) {
    canvas.fillStyle = this.color;
    for (let top = 0; top < height; top += 7) canvas.fillRect(0, top, width, 4);
  }

  shouldRepaint(previous: Painter): boolean {
    return !(previous instanceof DashedLinePainter) || previous.color !== this.color;
  }
}

/** Sticks out five pixels to the right of its area. */
export class BubbleTailPainter implements Painter {
  constructor(private readonly pointsUp: boolean) {}

  paint(canvas: CanvasRenderingContext2D, { width, height }: PictureSize) {
    const [tip, base] = this.pointsUp ? [0, height] : [height, 0];
    canvas.fillStyle = "rgb(44 44 44)";
    canvas.beginPath();
    canvas.moveTo(width, tip);
    canvas.lineTo(width, base);
    canvas.lineTo(width + 5, tip);
    canvas.fill();
  }

  shouldRepaint(previous: Painter): boolean {
    return !(previous instanceof BubbleTailPainter) || previous.pointsUp !== this.pointsUp;
  }
}
