/*
 * Turns the detection state into the one status that the ride screen shows and announces, by
 * checks in order of precedence.
 */
import type { FloorDetectionState } from "../floor-detection-state.ts";
import { floorName } from "../../../positioning/floors/floor-calibration.ts";

export type RideStatus =
  | { readonly kind: "message" | "stopped" | "wrong" | "moving"; readonly text: string }
  | { readonly kind: "floor"; readonly text: string; readonly label: string; readonly isTarget: boolean }
  | { readonly kind: "unknown"; readonly text: string };

/** What the ride is doing, in the words that are shown and read; none when there is no ride. */
export function rideStatus(state: FloorDetectionState): RideStatus | undefined {
  const { estimate, originLabel, targetLabel } = state;
  if (!state.isTracking) return undefined;
  if (state.sameFloor) return { kind: "message", text: "出发楼层和目标楼层的校准数据一致，请重新校准" };
  // Arrival goes before the three checks below: at the target label a lift that has stopped still
  // shows its floor, not "电梯停止".
  const isTarget = targetLabel !== undefined && targetLabel === estimate?.label;
  if (!isTarget) {
    if (state.directionPreset && !state.isMoving) return { kind: "stopped", text: "电梯停止" };
    if (state.wrongElevator) return { kind: "wrong", text: "坐错电梯" };
    if (state.expectedDirection) {
      return { kind: "moving", text: state.expectedDirection === "up" ? "上行中" : "下行中" };
    }
  }
  // Until there is an estimate the ride counts as being on the floor it began from. Even a known
  // label is shown only when calibrated.
  const label = estimate?.label ?? originLabel;
  if (label === undefined || state.calibrationStatus !== "calibrated") {
    return { kind: "unknown", text: "未校准，请先校准当前楼层" };
  }
  return { kind: "floor", text: floorName(label), label, isTarget };
}
