import type { DocumentDetectionResult } from "./document-corners.ts";

/** In parts of the picture. */
const certainMove = 0.04;
const slowest = 0.25;

/**
 * The corners of a sheet that the picture's edge cuts jump by a cell of its mask though nothing moves. Small moves are
 * therefore followed slowly, and large ones at once.
 */
export function steadyCorners(
  before: DocumentDetectionResult | undefined,
  now: DocumentDetectionResult,
): DocumentDetectionResult {
  if (!before) return now;
  const moves = now.corners.map(({ x, y }, at) => Math.hypot(x - before.corners[at]!.x, y - before.corners[at]!.y));
  const share = Math.max(slowest, Math.max(...moves) / certainMove);
  if (share >= 1) return now;
  const between = (at: 0 | 1 | 2 | 3) => {
    const [from, to] = [before.corners[at], now.corners[at]];
    return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
  };
  return { ...now, corners: [between(0), between(1), between(2), between(3)] };
}
