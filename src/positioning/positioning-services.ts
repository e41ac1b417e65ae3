import { AppInFront } from "../core/app-in-front.ts";
import { ConfigManager } from "../core/configuration/config-manager.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { settings } from "../core/settings.ts";
import type { Platform } from "../platform/platform.ts";
import { AmapNativeService } from "./amap-native-service.ts";
import { CompassService, compassVoiceKey } from "./compass-service.ts";
import { LocationProvider } from "./location-provider.ts";
import { MotionManager } from "./motion-manager.ts";
import { SlantSensor } from "./slant-sensor.ts";
import { StayedHere } from "./stayed-here.ts";

export function registerPositioningServices(registry: ServiceRegistry, { channels, motionSensors }: Platform) {
  const { registerLazySingleton: one } = registry;
  one(AmapNativeService, () => new AmapNativeService(channels, settings.mapSdkApiKey));
  one(LocationProvider, (get) => {
    return new LocationProvider(get(AmapNativeService), get(AppInFront), new StayedHere(motionSensors));
  });
  one(CompassService, (get) => {
    return new CompassService(get(AmapNativeService), get(ConfigManager), () => get(compassVoiceKey));
  });
  one(MotionManager, () => new MotionManager(motionSensors));
  one(SlantSensor, () => new SlantSensor(motionSensors));
}
