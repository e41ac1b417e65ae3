import { bearing, type Point } from "./geometry.ts";

const words = ["北", "东北", "东", "东南", "南", "西南", "西", "西北"];

/** The direction from one point to another, in words. */
export const compassWord = (from: Point, to: Point): string => words[Math.round(bearing(from, to) / 45) % 8]!;
