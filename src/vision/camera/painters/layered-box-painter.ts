import type { PictureSize } from "../../../platform/camera.ts";
import { fitPicture, type Box, type Painter } from "./painter.ts";

export type LayeredBoxes = {
  readonly imageWidth: number;
  readonly imageHeight: number;
  readonly firstLayer: readonly Box[];
  readonly secondLayer: readonly Box[];
  readonly finalLayer: readonly Box[];
};

const layers = [
  { name: "firstLayer", colour: "rgb(255 193 7 / 0.6)", width: 1 },
  { name: "secondLayer", colour: `rgb(255 152 0 / ${179 / 255})`, width: 1.5 },
  { name: "finalLayer", colour: "rgb(52 199 89)", width: 2.5 },
] as const;

/** What each step of a detection kept, from the first guess to the result. */
export class LayeredBoxPainter implements Painter {
  constructor(private readonly data: LayeredBoxes) {}

  paint(canvas: CanvasRenderingContext2D, size: PictureSize) {
    const { imageWidth: width, imageHeight: height } = this.data;
    if (width <= 0 || height <= 0) return;
    const { place } = fitPicture({ width, height }, size, "contain");
    for (const layer of layers) {
      canvas.strokeStyle = layer.colour;
      canvas.lineWidth = layer.width;
      for (const box of this.data[layer.name].map(place)) canvas.strokeRect(box.left, box.top, box.width, box.height);
    }
  }

  shouldRepaint(previous: Painter): boolean {
    if (!(previous instanceof LayeredBoxPainter)) return true;
    return (Object.keys(this.data) as (keyof LayeredBoxes)[]).some((key) => previous.data[key] !== this.data[key]);
  }
}
