import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import type { NativeCompassReading } from "../../../positioning/map-sdk/native-compass-reading.ts";

export type GpsSignalStrength = "strong" | "weak" | "smartPos" | "unknown";

export type EngineInput =
  | { readonly kind: "naviInfo"; readonly info: Readonly<Record<string, unknown>> }
  | { readonly kind: "naviSound"; readonly text: string; readonly type: number }
  | { readonly kind: "gpsSignal"; readonly strength: GpsSignalStrength }
  | { readonly kind: "compass"; readonly reading: NativeCompassReading }
  | { readonly kind: "location"; readonly location: LocationData };

/** What came in and when, for whoever looks into the guidance. */
export type EngineInputRecord = EngineInput & { readonly time: Date };
