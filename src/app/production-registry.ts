import { AgreementsService } from "../account/agreements/agreements-service.ts";
import { FeedbackService } from "../account/feedback/feedback-service.ts";
import { AuthServiceV2 } from "../account/login/auth-service-v2.ts";
import { ATAuthProvider } from "../account/login/one-click/at-auth-provider.ts";
import { SmsAuthProvider } from "../account/login/sms/sms-auth-provider.ts";
import { TokenStorageService } from "../account/login/token-storage-service.ts";
import { DevicePermissions } from "../ui/permissions/device-permissions.ts";
import { PermissionRequestRecord } from "../ui/permissions/permission-request-record.ts";
import { ImageSaverService } from "../account/sharing/image-saver-service.ts";
import { ShareIntentService } from "../account/sharing/share-intent-service.ts";
import { AppReviewService } from "../account/updates/app-review-service.ts";
import { StreamedAnswers } from "../agents/answers/streamed-answers.ts";
import { Assistant } from "../agents/assistant.ts";
import { ExploreAgent } from "../vision/explore/explore-agent.ts";
import { ReaderAgent } from "../vision/reading/reader-agent.ts";
import { UserAgent } from "../agents/speaking/user-agent.ts";
import { ChatAgent } from "../chat/chat-agent.ts";
import { ConversationManagerV2 } from "../conversations/conversation-manager-v2.ts";
import { SqliteConversationStorage } from "../conversations/storage/sqlite-conversation-storage.ts";
import { httpClientKey } from "../core/cloud/http-client.ts";
import { NetworkService } from "../core/cloud/network-service.ts";
import { ConfigManager } from "../core/configuration/config-manager.ts";
import { DebugService } from "../core/debug-service.ts";
import { DeviceService } from "../core/device/device-service.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import { DomainEventUploadService } from "../core/events/domain-event-upload-service.ts";
import { SystemEventManager } from "../core/events/system-event-manager.ts";
import { MonitorService } from "../core/monitoring/monitor-service.ts";
import { PrivacyConsentService } from "../core/monitoring/privacy-consent-service.ts";
import { PreferenceStore } from "../core/preference-store.ts";
import { print } from "../core/print.ts";
import { AppRouteRegistry } from "../core/routes/app-route-registry.ts";
import { AppRouteService } from "../core/routes/app-route-service.ts";
import { AccessibilityServiceHelper } from "../core/screen-reader/accessibility-service-helper.ts";
import { ScreenWakelockService } from "../core/device/screen-wakelock-service.ts";
import type { ServiceKey, ServiceRegistry } from "../core/service-registry.ts";
import { settings } from "../core/settings.ts";
import { ShakeShortcutTriggerService } from "../core/shortcuts/shake-shortcut-trigger-service.ts";
import { ShortcutManager } from "../core/shortcuts/shortcut-manager.ts";
import { ShortcutRegistry } from "../core/shortcuts/shortcut-registry.ts";
import { VolumeShortcutTriggerService } from "../core/shortcuts/volume-shortcut-trigger-service.ts";
import { TranslationService } from "../core/language/translation-service.ts";
import { NavigationApiService } from "../navigation/data/navigation-api-service.ts";
import { NavigationDataService } from "../navigation/data/navigation-data-service.ts";
import { AmapNativeService } from "../positioning/amap-native-service.ts";
import type { Platform } from "../platform/platform.ts";
import { CompassService } from "../positioning/compass-service.ts";
import { CustomPositioningController } from "../positioning/custom-positioning-controller.ts";
import { BarometerService } from "../positioning/floors/barometer-service.ts";
import { BuildingDataService } from "../positioning/floors/building-data-service.ts";
import { ElevatorDetectionService } from "../positioning/floors/elevator-detection-service.ts";
import { FloorCalculationService } from "../positioning/floors/floor-calculation-service.ts";
import { LocationProvider } from "../positioning/location-provider.ts";
import { MotionManager } from "../positioning/motion-manager.ts";
import { AudioSessionCoordinator } from "../speech/input/audio-session-coordinator.ts";
import { RecordingManager } from "../speech/input/recording-manager.ts";
import { VoiceInputController } from "../speech/input/voice-input-controller.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { DeviceSpeechVoiceManager } from "../speech/output/voices/device-speech-voice-manager.ts";
import { InstalledEngines, TtsEngineChannel } from "../speech/output/voices/installed-engines.ts";
import { SoundPlayer } from "../speech/sounds/sound-player.ts";
import { SystemSound } from "../speech/sounds/system-sound.ts";
import { VibrateService } from "../speech/sounds/vibrate-service.ts";
import { PageStack } from "../ui/pages/page-stack.ts";
import { RouteEventManager } from "../ui/pages/route-event-manager.ts";
import { AndroidDocumentDetector } from "../vision/documents/android-document-detector.ts";
import { documentDetectorKey } from "../vision/documents/document-detector.ts";
import { OCRService } from "../vision/text/ocr-service.ts";
import { CameraService } from "../vision/camera/camera-service.ts";
import { pageTracking } from "./page-tracking.ts";
import { registerDescribing } from "./register-describing.ts";
import { createRecordingManager, registerListening } from "./register-listening.ts";
import { registerCloudAndLogin } from "./register-login.ts";

const filled = new WeakSet<ServiceRegistry>();

/** Fills the registry, once. What a factory needs may be registered after it: nothing is built before it is asked for. */
export async function setupProductionRegistry(registry: ServiceRegistry, platform: Platform) {
  if (filled.has(registry)) return;
  print("🚀 开始设置生产环境依赖注入...");
  const modules = new ServiceModules(registry, platform);
  modules.registerBasicServices();
  await modules.registerIndependentServices();
  modules.registerAgentServices();
  modules.registerCoreServices();
  filled.add(registry);
  print("✅ 生产环境依赖注入设置完成");
}

class ServiceModules {
  private readonly get;

  constructor(
    private readonly registry: ServiceRegistry,
    private readonly platform: Platform,
  ) {
    this.get = registry.resolve.bind(registry) as ServiceRegistry["resolve"];
  }

  private register<T>(key: ServiceKey<T> & { name: string }, make: () => T) {
    this.registry.registerLazySingleton(key, () => {
      print(() => `🔧 创建 ${key.name} 实例`);
      return make();
    });
  }

  registerBasicServices() {
    const { get, platform } = this;
    print("📦 注册基础服务...");
    this.registry.registerLazySingleton(PreferenceStore, () => new PreferenceStore(() => platform.openPreferences()));
    this.registry.registerLazySingleton(
      DeviceService,
      () => new DeviceService(platform.device, platform.secureStore, get(PreferenceStore)),
    );
    registerCloudAndLogin(this.registry, platform);
    this.registry.registerLazySingleton(
      TranslationService,
      () => new TranslationService(platform.assets, () => platform.system.languageCode()),
    );
    this.register(PrivacyConsentService, () => new PrivacyConsentService(get(PreferenceStore)));
    this.register(
      DeviceSpeechSynthesizerManager,
      () =>
        new DeviceSpeechSynthesizerManager(
          platform.channels,
          get(InstalledEngines),
          get(ConfigManager),
          get(AudioSessionCoordinator),
          get(AppEventBusService),
        ),
    );
    this.registry.registerLazySingleton(
      InstalledEngines,
      () => new InstalledEngines(new TtsEngineChannel(platform.channels)),
    );
    this.registry.registerLazySingleton(
      DeviceSpeechVoiceManager,
      () => new DeviceSpeechVoiceManager(platform.channels, get(InstalledEngines), get(DeviceSpeechSynthesizerManager)),
    );
    this.registry.registerLazySingleton(SystemSound, () => new SystemSound(platform.channels));
    this.registry.registerLazySingleton(
      AccessibilityServiceHelper,
      () => new AccessibilityServiceHelper(platform.channels),
    );
    this.registry.registerLazySingleton(
      DevicePermissions,
      () => new DevicePermissions(platform.permissions, platform.device),
    );
    this.register(PermissionRequestRecord, () => new PermissionRequestRecord(get(PreferenceStore)));
    this.register(ImageSaverService, () => new ImageSaverService());
    this.register(CameraService, () => new CameraService(platform));
    this.register(DebugService, () => new DebugService());
    print("✅ 基础服务注册完成");
  }

  async registerIndependentServices() {
    const { get, platform } = this;
    print("🔧 注册独立服务...");
    this.register(FeedbackService, () => new FeedbackService());
    this.register(AppReviewService, () => new AppReviewService(get(PreferenceStore)));
    this.register(SoundPlayer, () => new SoundPlayer(platform.soundEffects));
    this.register(AppEventBusService, () => new AppEventBusService());
    this.register(
      DomainEventUploadService,
      () => new DomainEventUploadService(get(AppEventBusService), get(httpClientKey)),
    );
    this.register(
      SystemEventManager,
      () => new SystemEventManager(platform.system, platform.audioSession, () => get(AppEventBusService)),
    );
    this.register(RouteEventManager, () => new RouteEventManager());
    this.registry.registerLazySingleton(
      PageStack,
      () => new PageStack("/main", [get(RouteEventManager), pageTracking(platform)]),
    );
    this.register(AudioSessionCoordinator, () => new AudioSessionCoordinator());
    this.register(RecordingManager, () => createRecordingManager(this.registry, platform));
    registerListening(this.registry, platform);
    await get(RecordingManager).prewarm();
    this.register(AndroidDocumentDetector, () => new AndroidDocumentDetector());
    this.registry.registerLazySingleton(documentDetectorKey, () => get(AndroidDocumentDetector));
    this.register(OCRService, () => new OCRService());
    this.register(MotionManager, () => new MotionManager(platform.motionSensors));
    this.register(VibrateService, () => new VibrateService(platform.channels));
    this.register(
      NetworkService,
      () => new NetworkService(get(httpClientKey), get(ConfigManager), platform.connectivity),
    );
    this.register(ScreenWakelockService, () => new ScreenWakelockService(platform.system));
    this.register(ShareIntentService, () => new ShareIntentService(platform.sharedMedia));
    this.register(
      MonitorService,
      () => new MonitorService(platform.monitorKit, platform.channels, get(DeviceService), get(AuthServiceV2)),
    );
    this.register(AppRouteRegistry, () => new AppRouteRegistry());
    this.register(
      AppRouteService,
      () => new AppRouteService(get(AppRouteRegistry), platform.channels, get(AuthServiceV2), get(UserAgent)),
    );
    this.register(ShortcutRegistry, () => new ShortcutRegistry());
    this.register(ShortcutManager, () => new ShortcutManager(get(ShortcutRegistry)));
    this.register(
      ShakeShortcutTriggerService,
      () => new ShakeShortcutTriggerService(get(ShortcutManager), get(AppEventBusService), platform.motionSensors),
    );
    this.register(
      VolumeShortcutTriggerService,
      () =>
        new VolumeShortcutTriggerService(
          get(ShortcutManager),
          get(ShortcutRegistry),
          get(AppEventBusService),
          platform.channels,
        ),
    );
    void get(VolumeShortcutTriggerService).start();
    this.registry.registerLazySingleton(
      AmapNativeService,
      () => new AmapNativeService(platform.channels, settings.mapSdkApiKey),
    );
    this.register(LocationProvider, () => new LocationProvider(get(AmapNativeService)));
    this.register(CompassService, () => new CompassService());
    this.register(NavigationDataService, () => new NavigationDataService());
    this.register(NavigationApiService, () => new NavigationApiService());
    this.register(BarometerService, () => new BarometerService());
    this.register(FloorCalculationService, () => new FloorCalculationService());
    this.register(ElevatorDetectionService, () => new ElevatorDetectionService());
    this.register(BuildingDataService, () => new BuildingDataService());
    this.register(CustomPositioningController, () => new CustomPositioningController());
    print("✅ 独立服务注册完成");
  }

  registerAgentServices() {
    const { get, platform } = this;
    print("🤖 注册 Agent 服务...");
    this.registry.registerLazySingleton(StreamedAnswers, () => new StreamedAnswers(get(httpClientKey)));
    this.register(ChatAgent, () => {
      const { connectivity, files } = platform;
      const [assistant, conversations, answers] = [get(Assistant), get(ConversationManagerV2), get(StreamedAnswers)];
      return new ChatAgent({ assistant, conversations, answers, connectivity, files });
    });
    this.register(ReaderAgent, () => new ReaderAgent());
    registerDescribing(this.registry, platform);
    this.register(ExploreAgent, () => new ExploreAgent());
    print("✅ Agent 服务注册完成");
  }

  registerCoreServices() {
    const { get } = this;
    print("⚡ 注册核心服务...");
    this.register(AuthServiceV2, () => {
      const [storage, deviceService, http] = [get(TokenStorageService), get(DeviceService), get(httpClientKey)];
      return new AuthServiceV2(storage, deviceService, http, get(ATAuthProvider), get(SmsAuthProvider));
    });
    this.register(ConversationManagerV2, () => {
      const { databases, files } = this.platform;
      const storage = new SqliteConversationStorage(databases, files.documentsDirectory);
      return new ConversationManagerV2(storage, files, get(AuthServiceV2));
    });
    this.register(
      Assistant,
      () =>
        new Assistant({
          userAgent: get(UserAgent),
          conversations: get(ConversationManagerV2),
          authStates: get(AuthServiceV2),
          session: get(TokenStorageService),
          events: get(AppEventBusService),
        }),
    );
    this.registry.registerLazySingleton(UserAgent, () => {
      const synthesizer = get(DeviceSpeechSynthesizerManager).createSynthesizer();
      return new UserAgent(synthesizer, get(VoiceInputController), get(AppEventBusService));
    });
    this.register(ConfigManager, () => new ConfigManager(get(PreferenceStore), () => get(AuthServiceV2)));
    this.register(AgreementsService, () => new AgreementsService(get(httpClientKey), get(NetworkService)));
    print("✅ 核心服务注册完成");
  }
}
