import { ShareIntentService } from "../../account/sharing/share-intent-service.ts";
import { UserAgent } from "../../agents/speaking/user-agent.ts";
import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { AppRouteRegistry } from "../../core/routes/app-route-registry.ts";
import { AppRouteService } from "../../core/routes/app-route-service.ts";
import { ScreenWakelockService } from "../../core/device/screen-wakelock-service.ts";
import type { ServiceRegistry } from "../../core/service-registry.ts";
import { ShakeShortcutTriggerService } from "../../core/shortcuts/shake-shortcut-trigger-service.ts";
import { ShortcutRegistry } from "../../core/shortcuts/shortcut-registry.ts";
import { MainScreen, type MainScreenServices } from "./main-screen.tsx";
import { createTabPages } from "./tabs/tab-pages.tsx";

/** The main screen with everything it works with. */
export function createMainScreen(registry: ServiceRegistry) {
  const services: MainScreenServices = {
    config: registry.resolve(ConfigManager),
    events: registry.resolve(AppEventBusService),
    routes: registry.resolve(AppRouteService),
    routeRegistry: registry.resolve(AppRouteRegistry),
    shakes: registry.resolve(ShakeShortcutTriggerService),
    sharing: registry.resolve(ShareIntentService),
    shortcuts: registry.resolve(ShortcutRegistry),
    speech: registry.resolve(UserAgent),
    wakelock: registry.resolve(ScreenWakelockService),
  };
  const tabPages = createTabPages(registry);
  return () => <MainScreen services={services} tabPages={tabPages} />;
}
