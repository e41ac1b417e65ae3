import { print } from "../../core/print.ts";
import type { PictureSize } from "../../platform/camera.ts";
import type { Corners } from "../text/corners.ts";
import type { Point } from "./finder/model-cells.ts";
import type { FoundDocument } from "./finder/outline-document.ts";
import { placeInSquare } from "./finder/square-picture.ts";

type FourPoints = readonly [Point, Point, Point, Point];

/** Lengths are parts of the picture, from 0 to 1. */
export type DocumentDetectionResult = {
  /** The picture's width by its height. */
  readonly pictureRatio: number;
  /** Clockwise from the top left one. */
  readonly corners: Corners;
  readonly confidence: number;
  readonly type: "document";
  /** Of the box, in pixels of the upright picture. */
  readonly area: number;
  /** The place in the finder's answer. */
  readonly index: number;
  /** Row by row; 1 is document. */
  readonly mask: Uint8Array;
  readonly maskWidth: number;
  readonly maskHeight: number;
  readonly normX: number;
  readonly normY: number;
  readonly normWidth: number;
  readonly normHeight: number;
};

export function printDetectionResult({ type, confidence, area }: DocumentDetectionResult) {
  return `DocumentDetectionResult(type: ${type}, confidence: ${confidence.toFixed(3)}, area: ${area.toFixed(3)})`;
}

const mostBoundaryPoints = 400;

/** From the finder's square back to the picture: the most confident document, with its corners. */
export function documentsInPicture(found: readonly FoundDocument[], size: PictureSize): DocumentDetectionResult[] {
  const results = found
    .map((document, index) => placeDocument(document, index, size))
    .toSorted((a, b) => b.confidence - a.confidence);
  if (results.length < 2) return results;
  print(() => `🎯 检测到${results.length}个文档，仅返回置信度最高的文档 (${results[0]!.confidence.toFixed(3)})`);
  return results.slice(0, 1);
}

function placeDocument(found: FoundDocument, index: number, size: PictureSize): DocumentDetectionResult {
  const { scale, left, top } = placeInSquare(size);
  const inPicture = ([x, y]: Point): Point => [
    Math.min(size.width, Math.max(0, (x - left) / scale)),
    Math.min(size.height, Math.max(0, (y - top) / scale)),
  ];
  const [x, y] = inPicture([found.x, found.y]);
  const [right, bottom] = inPicture([found.x + found.width, found.y + found.height]);
  const [width, height] = [right - x, bottom - y];
  const corners = fourCorners(cornersOf(found, index).map(inPicture), [
    [x, y],
    [right, y],
    [right, bottom],
    [x, bottom],
  ]);
  const { probability, mask, maskWidth, maskHeight } = found;
  print(() => {
    const rect = [x, y, width, height].map((value) => value.toFixed(1)).join(", ");
    return `✅ 文档 ${index}: 置信度=${probability.toFixed(3)}, 原图rect=(${rect}), 四边形=${corners.length}点`;
  });
  const normalized = ([cornerX, cornerY]: Point) => ({ x: cornerX / size.width, y: cornerY / size.height });
  const [first, second, third, fourth] = corners;
  return {
    pictureRatio: size.width / size.height,
    corners: [normalized(first), normalized(second), normalized(third), normalized(fourth)],
    confidence: probability,
    type: "document",
    area: width * height,
    index,
    mask,
    maskWidth,
    maskHeight,
    normX: x / size.width,
    normY: y / size.height,
    normWidth: width / size.width,
    normHeight: height / size.height,
  };
}

/** In the finder's square; fewer than four where the mask shows no more. */
function cornersOf({ x, y, width, height, ...found }: FoundDocument, index: number): readonly Point[] {
  if (found.corners) return found.corners;
  const { mask, maskWidth, maskHeight } = found;
  if (mask.length === 0 || maskWidth <= 0 || maskHeight <= 0) {
    print(() => `⚠️ 文档 ${index} 掩码数据无效，使用边界框`);
    return [];
  }
  const corners = cornersOfMask(mask, maskWidth, maskHeight);
  print(() => `🔥 掩码角点: ${corners.map(printPoint).join(", ")}`);
  return corners.map(([column, row]) => [x + (column / maskWidth) * width, y + (row / maskHeight) * height]);
}

/** Where the corners are too few, those of the box that lie farthest from them join in. */
function fourCorners(found: readonly Point[], box: FourPoints): FourPoints {
  const corners = distinct(found).slice(0, 4);
  while (corners.length < 4) {
    const distance = (point: Point) =>
      Math.min(...corners.map(([x, y]) => Math.hypot(x - point[0], y - point[1])), Infinity);
    corners.push(box.reduce((best, point) => (distance(point) > distance(best) ? point : best)));
  }
  return orderCorners(corners) as unknown as FourPoints;
}

/** In cells of the mask, clockwise from the top left one; fewer than four when some fall together. */
function cornersOfMask(mask: Uint8Array, width: number, height: number): readonly Point[] {
  print(() => `🚀 简化角点检测: 掩码尺寸=${width}x${height}`);
  let boundary = boundaryOf(mask, width, height);
  const { length } = boundary;
  if (length > mostBoundaryPoints) {
    boundary = Array.from(
      { length: mostBoundaryPoints },
      (_, k) => boundary[Math.floor((k * length) / mostBoundaryPoints)]!,
    );
  }
  print(() => `  📍 边界点数: ${boundary.length}`);
  if (boundary.length < 4) {
    print("  ⚠️ 边界点不足，使用掩码边界框");
    return boxAround(boundary);
  }
  const farthest = (towards: (point: Point) => number) =>
    boundary.reduce((best, point) => (towards(point) > towards(best) ? point : best));
  // Each of all points: on a sheet that lies askew a corner leaves its own quarter.
  const corners = orderCorners([
    farthest(([x, y]) => -x - y),
    farthest(([x, y]) => x - y),
    farthest(([x, y]) => x + y),
    farthest(([x, y]) => y - x),
  ]);
  print(() => `  🎯 简化象限法: ${corners.map(printPoint).join(" → ")}`);
  print(() => `  🎯 象限法角点: ${corners.length}个`);
  return corners;
}

/** Cells of the document that have another one, or none, beside them. */
function boundaryOf(mask: Uint8Array, width: number, height: number) {
  const points: Point[] = [];
  const isDocument = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height && mask[y * width + x] === 1;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isDocument(x, y)) continue;
      if (isDocument(x, y - 1) && isDocument(x + 1, y) && isDocument(x, y + 1) && isDocument(x - 1, y)) continue;
      points.push([x, y]);
    }
  }
  return points;
}

function boxAround(points: readonly Point[]): readonly Point[] {
  if (points.length === 0) return [];
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const [left, top, right, bottom] = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  return distinct([
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ]);
}

/** Clockwise from the one that is nearest to the upper left; each but once. */
function orderCorners(points: readonly Point[]): readonly Point[] {
  const corners = distinct(points);
  if (corners.length < 4) return corners;
  const mean = (axis: 0 | 1) => corners.reduce((sum, point) => sum + point[axis], 0) / corners.length;
  const [middleX, middleY] = [mean(0), mean(1)];
  const angle = ([x, y]: Point) => Math.atan2(y - middleY, x - middleX);
  const around = corners.toSorted((a, b) => angle(a) - angle(b));
  const sums = around.map(([x, y]) => x + y);
  const first = sums.indexOf(Math.min(...sums));
  return [...around.slice(first), ...around.slice(0, first)];
}

const distinct = (points: readonly Point[]) =>
  points.filter(([x, y], at) => points.findIndex((other) => other[0] === x && other[1] === y) === at);

const printPoint = ([x, y]: Point) => `(${x.toFixed(1)},${y.toFixed(1)})`;
