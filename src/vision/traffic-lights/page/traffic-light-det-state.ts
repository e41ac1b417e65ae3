import type { LightLabel } from "../finder/traffic-light.ts";
import type { EffectiveExposureMode, TrafficLightExposureMode } from "../traffic-light-exposure.ts";

export type TrafficLightDetState = {
  /** `loading`: the finder is not there yet. `starting`: the camera is being made ready. `failed`: the user is being told. */
  readonly kind: "ready" | "loading" | "starting" | "running" | "failed";
  /** What the user is being told of the road. */
  readonly signal: LightLabel | undefined;
  /** What the user has chosen. */
  readonly exposureMode: TrafficLightExposureMode;
  readonly effectiveExposureMode: EffectiveExposureMode;
};

export type TrafficLightDetEvent =
  | { type: "TrafficLightPageActiveChanged"; isActive: boolean }
  /** The tap on the picture. */
  | { type: "TrafficLightToggleRequested" }
  | { type: "TrafficLightStartRequested" | "TrafficLightStopRequested" }
  | { type: "TrafficLightErrorDismissed" }
  | { type: "TrafficLightExposureModeChanged"; mode: TrafficLightExposureMode };
