import { ShareIntentService } from "../../account/sharing/share-intent-service.ts";
import { QuestionMoments } from "../../core/user/question-moments.ts";
import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { ScreenWakelockService } from "../../core/device/screen-wakelock-service.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { AppRouteRegistry } from "../../core/routes/app-route-registry.ts";
import { AppRouteService } from "../../core/routes/app-route-service.ts";
import { LedUser } from "../../core/user/led-user.ts";
import type { GetService } from "../../core/service-registry.ts";
import { ShakeShortcutTriggerService } from "../../core/shortcuts/shake-shortcut-trigger-service.ts";
import { ShortcutRegistry } from "../../core/shortcuts/shortcut-registry.ts";
import { userSpeechKey } from "../../core/user/user-speech.ts";
import { FeatureModules } from "../../ui/modules/feature-modules.ts";
import { featurePart } from "../../ui/modules/feature-part.tsx";
import type { TabPageComponent } from "../../ui/tabs/tab-page.ts";
import { MainScreen, type MainScreenServices } from "./main-screen.tsx";
import { tabItems, type TabId } from "./tabs/tab-items.ts";

/** The main screen with everything it works with. */
export function createMainScreen(get: GetService) {
  const services: MainScreenServices = {
    config: get(ConfigManager),
    events: get(AppEventBusService),
    routes: get(AppRouteService),
    routeRegistry: get(AppRouteRegistry),
    shakes: get(ShakeShortcutTriggerService),
    sharing: get(ShareIntentService),
    shortcuts: get(ShortcutRegistry),
    speech: get(userSpeechKey),
    wakelock: get(ScreenWakelockService),
    questions: get(QuestionMoments),
    ledUser: get(LedUser),
  };
  const modules = get(FeatureModules);
  const pageOf = (tab: TabId) => {
    const module = modules.all.find((feature) => feature.tab === tab);
    if (!module) throw new Error(`No feature brings the tab ${tab}`);
    return featurePart(modules, module, ({ Tab }) => Tab);
  };
  const tabPages = Object.fromEntries(tabItems.map(({ tab }) => [tab, pageOf(tab)])) as Record<TabId, TabPageComponent>;
  return () => <MainScreen services={services} tabPages={tabPages} />;
}
