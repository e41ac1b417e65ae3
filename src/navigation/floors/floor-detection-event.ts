import type { Building } from "../../positioning/floors/building.ts";
import type { ElevatorMotion } from "../../positioning/floors/elevator-motion.ts";

export type FloorDetectionEvent =
  | { type: "FloorPageVisibilityChanged"; isVisible: boolean }
  | { type: "FloorMonitoringRequested" | "FloorLocationPermissionRefreshed" }
  | { type: "FloorBuildingAutoMatched" | "FloorBuildingSelected"; building: Building }
  | { type: "FloorBuildingsReloaded"; id?: string | undefined }
  | { type: "FloorOriginSelected" | "FloorTargetSelected"; label: string }
  | { type: "FloorPressureSampled"; pressure: number }
  | { type: "ElevatorMotionChanged"; motion: ElevatorMotion | undefined }
  | { type: "FloorMuteToggled" | "FloorTrackingStartRequested" | "FloorTrackingStopped" }
  | { type: "AddElevatorRequested" | "EditElevatorRequested" };
