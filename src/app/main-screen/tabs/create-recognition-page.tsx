import { PermissionRequestRecord } from "../../../ui/permissions/permission-request-record.ts";
import { AppReviewService } from "../../../account/updates/app-review-service.ts";
import { Assistant } from "../../../agents/assistant.ts";
import { LookoutAgent } from "../../../vision/lookout/lookout-agent.ts";
import { UserAgent } from "../../../agents/speaking/user-agent.ts";
import { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { AppRouteService } from "../../../core/routes/app-route-service.ts";
import { AccessibilityServiceHelper } from "../../../core/screen-reader/accessibility-service-helper.ts";
import type { ServiceRegistry } from "../../../core/service-registry.ts";
import { ShortcutRegistry } from "../../../core/shortcuts/shortcut-registry.ts";
import { SoundPlayer } from "../../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import type { TabPageComponent } from "../../../ui/tabs/tab-page.ts";
import { CameraService } from "../../../vision/camera/camera-service.ts";
import { ImageRecognitionScreen } from "../../../vision/recognition/image/image-recognition-screen.tsx";
import { RecognitionScreen } from "../../../vision/recognition/recognition-screen.tsx";
import type { RecognitionSubPage } from "../../../vision/recognition/recognition-sub-pages.ts";

/** The recognition tab with the pages that it offers. */
export function createRecognitionPage(registry: ServiceRegistry): TabPageComponent {
  const services = {
    camera: registry.resolve(CameraService),
    config: registry.resolve(ConfigManager),
    shortcuts: registry.resolve(ShortcutRegistry),
    routes: registry.resolve(AppRouteService),
    speech: registry.resolve(UserAgent),
    permissionRecord: registry.resolve(PermissionRequestRecord),
    screenReaders: registry.resolve(AccessibilityServiceHelper),
  };
  const photoServices = {
    camera: services.camera,
    assistant: registry.resolve(Assistant),
    lookout: registry.resolve(LookoutAgent),
    sounds: registry.resolve(SoundPlayer),
    vibration: registry.resolve(VibrateService),
    usage: registry.resolve(AppReviewService),
  };
  const subPages: readonly RecognitionSubPage[] = [
    { type: "imageRecognition", Page: ({ tab }) => <ImageRecognitionScreen tab={tab} services={photoServices} /> },
  ];
  return ({ tab }) => <RecognitionScreen tab={tab} services={services} subPages={subPages} />;
}
