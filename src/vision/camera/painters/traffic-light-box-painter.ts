import type { PictureSize } from "../../../platform/camera.ts";
import { fitPicture, sameSize, type Box, type Painter } from "./painter.ts";

export type TrafficLightBox = Box & { readonly classIndex: number; readonly confidence: number };

const classes = [
  { colour: "rgb(244 67 54)", label: "红灯" },
  { colour: "rgb(76 175 80)", label: "绿灯" },
];
const unknownClass = { colour: "#fff", label: "?" };
const textSize = 12;

/** Boxes around the lamps that were found, with what they show and how sure that is. */
export class TrafficLightBoxPainter implements Painter {
  constructor(
    private readonly detections: readonly TrafficLightBox[],
    private readonly imageSize: PictureSize,
  ) {}

  paint(canvas: CanvasRenderingContext2D, size: PictureSize) {
    if (this.imageSize.width <= 0 || this.imageSize.height <= 0) return;
    const { place } = fitPicture(this.imageSize, size, "cover");
    canvas.lineWidth = 2;
    canvas.font = `${textSize}px sans-serif`;
    canvas.textBaseline = "top";
    for (const detection of this.detections) {
      const { colour, label } = classes[detection.classIndex] ?? unknownClass;
      const box = place(detection);
      canvas.strokeStyle = canvas.fillStyle = colour;
      canvas.strokeRect(box.left, box.top, box.width, box.height);
      const text = `${label} ${(detection.confidence * 100).toFixed(0)}%`;
      const textTop = Math.max(0, box.top - textSize - 2);
      canvas.fillRect(box.left, textTop, canvas.measureText(text).width, textSize);
      canvas.fillStyle = colour === unknownClass.colour ? "#000" : "#fff";
      canvas.fillText(text, box.left, textTop);
    }
  }

  shouldRepaint(previous: Painter): boolean {
    return (
      !(previous instanceof TrafficLightBoxPainter) ||
      previous.detections !== this.detections ||
      !sameSize(previous.imageSize, this.imageSize)
    );
  }
}
