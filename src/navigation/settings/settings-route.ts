import { pageRoute } from "../../core/page-route.ts";
import type { ChoicePageName } from "./choice-pages.ts";

export type SettingsPageName =
  ChoicePageName | "DeviationAlertSettingsScreen" | "PoiBroadcastSettingsScreen" | "DeveloperModeScreen";

/** All that shapes how a walk is guided. */
export const navigationSettingsRoute = pageRoute("/navigation-settings");
/** One of the pages behind it. */
export const navigationSettingRoute = pageRoute<{ page: SettingsPageName }>("/navigation-setting");
