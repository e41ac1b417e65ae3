import { hasNetworkConnection } from "../platform/phone/connectivity.ts";
import type { Platform } from "../platform/platform.ts";
import { AppInFront } from "./app-in-front.ts";
import { authStatesKey } from "./user/auth-states.ts";
import { CloudQuestions } from "./cloud/cloud-questions.ts";
import { QuestionMoments } from "./user/question-moments.ts";
import { cloudLoginKey, createCloudStages } from "./cloud/cloud-stages.ts";
import { httpClientKey } from "./cloud/http-client.ts";
import { KyHttpClient } from "./cloud/ky-http-client.ts";
import { NetworkService } from "./cloud/network-service.ts";
import { ServiceAddress } from "./cloud/service-address.ts";
import { ConfigManager } from "./configuration/config-manager.ts";
import { DebugService } from "./debug-service.ts";
import { DeviceService } from "./device/device-service.ts";
import { noteNetworkLosses } from "./device/network-connection.ts";
import { ScreenWakelockService } from "./device/screen-wakelock-service.ts";
import { AppEventBusService } from "./events/app-event-bus-service.ts";
import { DomainEventUploadService } from "./events/domain-event-upload-service.ts";
import { SystemEventManager } from "./events/system-event-manager.ts";
import { TranslationService } from "./language/translation-service.ts";
import { MonitorService } from "./monitoring/monitor-service.ts";
import { PrivacyConsentService } from "./monitoring/privacy-consent-service.ts";
import { LoginFlags } from "./user/login-flags.ts";
import { PreferenceStore } from "./storage/preference-store.ts";
import { AppRouteRegistry } from "./routes/app-route-registry.ts";
import { AppRouteService } from "./routes/app-route-service.ts";
import { LedUser } from "./user/led-user.ts";
import { AccessibilityServiceHelper } from "./screen-reader/accessibility-service-helper.ts";
import type { ServiceRegistry } from "./service-registry.ts";
import { ShakeShortcutTriggerService } from "./shortcuts/shake-shortcut-trigger-service.ts";
import { ShortcutManager } from "./shortcuts/shortcut-manager.ts";
import { ShortcutRegistry } from "./shortcuts/shortcut-registry.ts";
import { VolumeShortcutTriggerService } from "./shortcuts/volume-shortcut-trigger-service.ts";
import { UserData } from "./user/user-data.ts";
import { userSpeechKey } from "./user/user-speech.ts";

export function registerCoreServices(registry: ServiceRegistry, platform: Platform) {
  const { channels, connectivity, device, system } = platform;
  const { registerLazySingleton: one } = registry;
  noteNetworkLosses(connectivity);
  one(PreferenceStore, () => new PreferenceStore(() => platform.openPreferences()));
  one(LoginFlags, (get) => new LoginFlags(get(PreferenceStore)));
  one(DeviceService, (get) => new DeviceService(device, platform.secureStore, get(PreferenceStore)));
  one(TranslationService, () => new TranslationService(platform.assets, () => system.languageCode()));
  one(ConfigManager, (get) => new ConfigManager(get(PreferenceStore), () => get(authStatesKey)));
  one(UserData, () => new UserData());
  one(QuestionMoments, () => new QuestionMoments());
  one(DebugService, () => new DebugService());
  one(AccessibilityServiceHelper, () => new AccessibilityServiceHelper(channels));

  one(AppInFront, () => new AppInFront(system));
  one(LedUser, (get) => new LedUser(get(AppInFront)));
  one(AppEventBusService, () => new AppEventBusService());
  one(SystemEventManager, (get) => {
    return new SystemEventManager(system, platform.audioSession, () => get(AppEventBusService));
  });
  one(ScreenWakelockService, () => new ScreenWakelockService(system));

  one(ServiceAddress, (get) => new ServiceAddress(get(PreferenceStore)));
  one(httpClientKey, (get) => {
    return new KyHttpClient({
      fetch: get(ServiceAddress).bind(platform.fetch),
      isOnline: async () => hasNetworkConnection(await connectivity.kinds()),
      stages: createCloudStages({
        login: get(cloudLoginKey),
        flags: get(LoginFlags),
        deviceService: get(DeviceService),
      }),
    });
  });
  one(CloudQuestions, (get) => new CloudQuestions(get(httpClientKey), connectivity));
  one(NetworkService, (get) => new NetworkService(get(httpClientKey), get(ConfigManager), connectivity));
  one(DomainEventUploadService, (get) => new DomainEventUploadService(get(AppEventBusService), get(httpClientKey)));
  one(PrivacyConsentService, (get) => new PrivacyConsentService(get(PreferenceStore)));
  one(MonitorService, (get) => {
    return new MonitorService(platform.monitorKit, channels, get(DeviceService), get(authStatesKey));
  });

  one(AppRouteRegistry, () => new AppRouteRegistry());
  one(AppRouteService, (get) => {
    return new AppRouteService(get(AppRouteRegistry), channels, get(authStatesKey), get(userSpeechKey));
  });
  one(ShortcutRegistry, () => new ShortcutRegistry());
  one(ShortcutManager, (get) => new ShortcutManager(get(ShortcutRegistry)));
  one(ShakeShortcutTriggerService, (get) => {
    return new ShakeShortcutTriggerService(get(ShortcutManager), get(AppInFront), platform.motionSensors);
  });
  one(VolumeShortcutTriggerService, (get) => {
    return new VolumeShortcutTriggerService(get(ShortcutManager), get(ShortcutRegistry), get(AppInFront), channels);
  });
}
