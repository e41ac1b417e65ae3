import type { Point } from "./corners.ts";
import { areaWithin, blockCorners, type OcrTextBlock } from "./ocr-text-block.ts";

type Line = readonly [text: string, left: number, top: number, length: number, height: number];

/** Lines as the engine tells them, on a square page that is turned clockwise by `turn` degrees. */
export function blocksOf(lines: readonly Line[], turn = 0): OcrTextBlock[] {
  const angle = (turn * Math.PI) / 180;
  const place = (x: number, y: number): Point => ({
    x: 0.5 + (x - 0.5) * Math.cos(angle) - (y - 0.5) * Math.sin(angle),
    y: 0.5 + (x - 0.5) * Math.sin(angle) + (y - 0.5) * Math.cos(angle),
  });
  return lines.map(([text, left, top, length, height], at) => {
    const corners = {
      topLeft: place(left, top),
      topRight: place(left + length, top),
      bottomLeft: place(left, top + height),
      bottomRight: place(left + length, top + height),
    };
    const block = {
      id: `paddle_${at}`,
      text,
      ...corners,
      confidence: 1,
      area: 0,
      directionLabel: 0,
      directionScore: 1,
    };
    return { ...block, area: areaWithin(blockCorners(block)) };
  });
}

/** A page whose lines stand one below the other. */
export function pageOf(...texts: readonly string[]) {
  return blocksOf(texts.map((text, at) => [text, 0.1, 0.1 + at * 0.1, text.length * 0.03, 0.08]));
}
