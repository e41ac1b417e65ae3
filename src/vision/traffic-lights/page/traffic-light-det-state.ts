import type { DetectStrategy } from "../finder/detect-strategy.ts";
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
  /** For developers: other labels, and no picture of the signal. What is heard and felt goes on. */
  readonly nativeMode: boolean;
  /** Developers may look in another way, and at other frames: below the gate's threshold one is left out, 0 is no gate. */
  readonly detectStrategy: DetectStrategy;
  readonly contentGate: number;
};

export type TrafficLightDetEvent =
  | { type: "TrafficLightPageActiveChanged"; isActive: boolean }
  /** The tap on the picture. */
  | { type: "TrafficLightToggleRequested" }
  | { type: "TrafficLightStartRequested" | "TrafficLightStopRequested" }
  | { type: "TrafficLightErrorDismissed" }
  | { type: "TrafficLightExposureModeChanged"; mode: TrafficLightExposureMode }
  | { type: "TrafficLightNativeModeChanged"; native: boolean }
  | { type: "TrafficLightDetectStrategyChanged"; strategy: DetectStrategy }
  | { type: "TrafficLightContentGateChanged"; threshold: number };
