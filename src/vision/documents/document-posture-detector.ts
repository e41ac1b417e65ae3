import { translateKey, type TextKey } from "../../core/language/translations.ts";
import { print } from "../../core/print.ts";
import type { Corners, Point } from "../text/corners.ts";
import { blockCorners } from "../text/ocr-text-block.ts";
import type { DocumentQuad } from "./document-quad.ts";

export type DocumentPostureStatus =
  | "ok"
  | "moveForward"
  | "moveBack"
  | "moveLeft"
  | "moveRight"
  | "moveUp"
  | "moveDown"
  | "tiltUp"
  | "tiltDown"
  | "rotateLeft"
  | "rotateRight"
  | "unknown";
export type DocumentPostureStage = "completeness" | "parallel" | "horizontal" | "area" | "allPass";

export type DocumentPostureResult = {
  readonly status: DocumentPostureStatus;
  readonly stage: DocumentPostureStage;
  /** To be spoken. */
  readonly message: string;
};

export type DocumentPostureConfig = {
  /** A corner closer than this to the picture's edge touches it. */
  readonly edgeMargin: number;
  /** Where the opposite edge is as near as this there is no room to move aside. */
  readonly outerMargin: number;
  readonly minAreaRatio: number;
  /** A sheet with a side as long as this is large enough, whatever its area. */
  readonly maxSideRatio: number;
  /** Sides that meet farther than this from the middle count as parallel. */
  readonly vanishingDistance: number;
  readonly maxTiltDegrees: number;
  readonly rightAngleTolerance: number;
};

export const documentPosture: DocumentPostureConfig = {
  edgeMargin: 0.03,
  outerMargin: 0.1,
  minAreaRatio: 0.6,
  maxSideRatio: 0.7,
  vanishingDistance: 3,
  maxTiltDegrees: 10,
  rightAngleTolerance: 3,
};
export const cardPosture: DocumentPostureConfig = {
  ...documentPosture,
  minAreaRatio: 0.15,
  vanishingDistance: 5,
  rightAngleTolerance: 5,
};

type Side = "left" | "right" | "top" | "bottom";

const opposite: Readonly<Record<Side, Side>> = { left: "right", right: "left", top: "bottom", bottom: "top" };
const movesTowards = {
  left: ["moveLeft", "A00043"],
  right: ["moveRight", "A00044"],
  top: ["moveUp", "A00046"],
  bottom: ["moveDown", "A00045"],
} as const;

/** Judges whether the phone is held well for a photo of the sheet, and says what to change. */
export class DocumentPostureDetector {
  constructor(private readonly config: DocumentPostureConfig) {}

  checkPosture(quad: DocumentQuad): DocumentPostureResult {
    const corners = blockCorners(quad);
    return (
      this.checkCompleteness(corners) ??
      this.checkParallel(corners) ??
      this.checkHorizontal(corners, quad.pictureRatio) ??
      this.checkArea(corners, quad.area) ?? { status: "ok", stage: "allPass", message: "文档拍摄姿态良好" }
    );
  }

  private checkCompleteness(corners: Corners): DocumentPostureResult | undefined {
    const touched = touchedSides(corners, this.config.edgeMargin);
    const [first, second] = touched;
    if (!first) return undefined;
    const isSqueezed =
      touched.length > 2 ||
      second === opposite[first] ||
      touchedSides(corners, this.config.outerMargin).includes(opposite[first]);
    const [status, key] = isSqueezed ? (["moveBack", "A00038"] as const) : movesTowards[first];
    return { status, stage: "completeness", message: translateKey(key) };
  }

  private checkParallel(corners: Corners): DocumentPostureResult | undefined {
    const [topLeft, topRight, bottomRight, bottomLeft] = corners;
    const { vanishingDistance } = this.config;
    const sideways = meetingPoint(topLeft, topRight, bottomLeft, bottomRight);
    const lengthways = meetingPoint(topLeft, bottomLeft, topRight, bottomRight);
    const centre = meetingPoint(topLeft, bottomRight, topRight, bottomLeft) ?? middleOf(corners);
    const distances = [distanceBetween(sideways, centre), distanceBetween(lengthways, centre)] as const;
    const far = distances.filter((distance) => distance > vanishingDistance).length;
    if (far === 2 || (far === 1 && this.hasRightAngles(corners, distances))) return undefined;

    const answer = (status: DocumentPostureStatus, key: TextKey) =>
      ({ status, stage: "parallel", message: translateKey(key) }) as const;
    if (sideways && distances[0] < distances[1]) {
      if (sideways.x < 0) return answer("moveRight", "A00041");
      if (sideways.x > 1) return answer("moveLeft", "A00042");
    } else if (lengthways) {
      if (lengthways.y > 1) return answer("tiltDown", "A00040");
      if (lengthways.y < 0) return answer("tiltUp", "A00039");
    }
    return { status: "unknown", stage: "parallel", message: "文档平面与屏幕存在夹角，请调整手机角度" };
  }

  private hasRightAngles(corners: Corners, distances: readonly [number, number]) {
    const { rightAngleTolerance } = this.config;
    const angles = corners.map((_, at) => angleAt(corners, at));
    const right = angles.filter((angle) => Math.abs(angle - 90) <= rightAngleTolerance).length;
    if (right < 2) return false;
    print("DocumentPostureDetector: 补充规则生效");
    print(() => `  消失点1距离: ${distances[0].toFixed(2)}`);
    print(() => `  消失点2距离: ${distances[1].toFixed(2)}`);
    print(() => `  四个内角: ${angles.map((angle) => angle.toFixed(1)).join("°, ")}°`);
    print(() => `  90度角数量: ${right} (阈值: ${rightAngleTolerance}°)`);
    return true;
  }

  private checkHorizontal(corners: Corners, pictureRatio: number): DocumentPostureResult | undefined {
    const [topLeft, topRight, bottomRight, bottomLeft] = corners;
    // In parts of a tall picture 10° would look like 17°.
    const slant = (from: Point, to: Point) => inDegrees(Math.atan2(to.y - from.y, (to.x - from.x) * pictureRatio));
    const mean = (slant(topLeft, topRight) + slant(bottomLeft, bottomRight)) / 2;
    // An exact 10° may come out a hair larger.
    if (Math.abs(mean) <= this.config.maxTiltDegrees + 1e-9) return undefined;
    return mean > 0
      ? { status: "rotateRight", stage: "horizontal", message: "右转" }
      : { status: "rotateLeft", stage: "horizontal", message: "左转" };
  }

  private checkArea(corners: Corners, area: number): DocumentPostureResult | undefined {
    const { minAreaRatio, maxSideRatio } = this.config;
    const sides = corners.map((corner, at) => distanceBetween(corner, corners[(at + 1) % 4]!));
    if (area >= minAreaRatio || Math.max(...sides) >= maxSideRatio) return undefined;
    return { status: "moveForward", stage: "area", message: translateKey("A00037") };
  }
}

function touchedSides(corners: Corners, margin: number) {
  const touches: Readonly<Record<Side, (corner: Point) => boolean>> = {
    left: ({ x }) => x < margin,
    right: ({ x }) => x > 1 - margin,
    top: ({ y }) => y < margin,
    bottom: ({ y }) => y > 1 - margin,
  };
  return (Object.keys(touches) as Side[]).filter((side) => corners.some(touches[side]));
}

/** Where two lines meet, each given by two of its points; nothing for parallel ones. */
function meetingPoint(a: Point, b: Point, c: Point, d: Point): Point | undefined {
  const [first, second] = [between(a, b), between(c, d)];
  const turn = first.x * second.y - first.y * second.x;
  if (Math.abs(turn) <= 1e-6) return undefined;
  const way = ((c.x - a.x) * second.y - (c.y - a.y) * second.x) / turn;
  return { x: a.x + way * first.x, y: a.y + way * first.y };
}

function middleOf(corners: Corners): Point {
  const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value) / values.length;
  return { x: mean(corners.map(({ x }) => x)), y: mean(corners.map(({ y }) => y)) };
}

/** A point that isn't there is infinitely far. */
const distanceBetween = (a: Point | undefined, b: Point) => (a ? Math.hypot(a.x - b.x, a.y - b.y) : Infinity);

/** Inside the outline, in degrees. */
function angleAt(corners: Corners, at: number) {
  const corner = corners[at]!;
  const before = between(corner, corners[(at + 3) % 4]!);
  const after = between(corner, corners[(at + 1) % 4]!);
  if (Math.min(Math.hypot(before.x, before.y), Math.hypot(after.x, after.y)) < 1e-6) return 0;
  const cross = before.x * after.y - before.y * after.x;
  return inDegrees(Math.atan2(Math.abs(cross), before.x * after.x + before.y * after.y));
}

const between = (from: Point, to: Point) => ({ x: to.x - from.x, y: to.y - from.y });
const inDegrees = (radians: number) => (radians * 180) / Math.PI;
