import type { MotionSensors } from "../../../platform/phone/motion-sensors.ts";
import type { AmapNativeService } from "../../../positioning/amap-native-service.ts";
import type { CompassService } from "../../../positioning/compass-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";
import type { ArrivalSenses } from "./arrival-direction-guide.ts";
import { onFootstep } from "./footsteps.ts";

/** The phone's own senses, as the guide to a place uses them. */
export const arrivalSenses = (
  amap: AmapNativeService,
  compass: CompassService,
  provider: LocationProvider,
  sensors: MotionSensors,
): ArrivalSenses => ({
  startCompassUpdates: () => amap.startCompassUpdates(),
  stopCompassUpdates: () => amap.stopCompassUpdates(),
  onHeading: compass.onHeading,
  onLocation: (listener) => provider.onLocation(listener),
  onStep: (listener) => onFootstep(sensors, listener),
  // Whoever comes up from the metro is somewhere else.
  lastKnownLocation: () => provider.here,
});
