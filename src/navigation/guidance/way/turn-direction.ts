export type LinkTurnDirection =
  "straight" | "slightLeft" | "slightRight" | "turnLeft" | "turnRight" | "sharpLeft" | "sharpRight";

/** From this angle on the way turns; below it, it goes straight on. */
export const turnAngle = 60;

/** Never a slight one: only the map knows whether a small bend is a choice between two ways. */
export function turnFromAngle(angle: number): LinkTurnDirection {
  const size = Math.abs(angle);
  if (size < turnAngle) return "straight";
  if (size <= 120) return angle > 0 ? "turnRight" : "turnLeft";
  return angle > 0 ? "sharpRight" : "sharpLeft";
}

export const isTurn = (direction: LinkTurnDirection | undefined): direction is Exclude<LinkTurnDirection, "straight"> =>
  direction !== undefined && direction !== "straight";

/** -1 to the left, 1 to the right, 0 for anything else. */
export function sideOf(direction: string | undefined) {
  if (direction?.endsWith("Left")) return -1;
  return direction?.endsWith("Right") ? 1 : 0;
}
