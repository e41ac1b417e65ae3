import { AppInFront } from "../core/app-in-front.ts";
import { ConfigManager } from "../core/configuration/config-manager.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import type { GetService, ServiceRegistry } from "../core/service-registry.ts";
import { SteadyTimers } from "../platform/workers/steady-timers.ts";
import { AmapNativeService } from "../positioning/amap-native-service.ts";
import { CompassService } from "../positioning/compass-service.ts";
import { LocationProvider } from "../positioning/location-provider.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { DevicePermissions } from "../ui/permissions/device-permissions.ts";
import { AddressHere } from "./intent/address-here.ts";
import { PoiBroadcastService } from "./places/along-the-way/poi-broadcast-service.ts";
import { JourneyMode } from "./guidance/engine/journey-mode.ts";
import { NavigationEngineImpl } from "./guidance/engine/navigation-engine-impl.ts";
import { NavigationTtsHelper } from "./cues/navigation-tts-helper.ts";

/** Whoever tells something on the way has a voice of their own, and releases it. */
export const createNavigationVoice = (get: GetService) =>
  new NavigationTtsHelper(get(DeviceSpeechSynthesizerManager).createSynthesizer());

/** What all journeys share. */
export function registerGuidance(registry: ServiceRegistry) {
  registry.registerLazySingleton(SteadyTimers, () => new SteadyTimers());
  registry.registerLazySingleton(AddressHere, (get) => new AddressHere(get(LocationProvider), get(DevicePermissions)));
  registry.registerLazySingleton(
    PoiBroadcastService,
    (get) =>
      new PoiBroadcastService({
        amap: get(AmapNativeService),
        provider: get(LocationProvider),
        config: get(ConfigManager),
        createVoice: () => createNavigationVoice(get),
        repeat: get(SteadyTimers).repeat,
      }),
  );
  registry.registerLazySingleton(
    JourneyMode,
    (get) =>
      new JourneyMode(
        get(LocationProvider),
        get(CompassService),
        get(PoiBroadcastService),
        get(ConfigManager),
        get(AppInFront),
      ),
  );
}

/** One for each journey. */
export const createNavigationEngine = (get: GetService) =>
  new NavigationEngineImpl({
    amap: get(AmapNativeService),
    provider: get(LocationProvider),
    config: get(ConfigManager),
    events: get(AppEventBusService),
    mode: get(JourneyMode),
    repeat: get(SteadyTimers).repeat,
  });
