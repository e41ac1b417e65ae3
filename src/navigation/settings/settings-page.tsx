import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { choicePage } from "./choice-pages.ts";
import { ChoiceSettingsScreen } from "./choice-settings-screen.tsx";
import { DeveloperModeScreen } from "./developer-mode-screen.tsx";
import { DeviationAlertSettingsScreen } from "./deviation-alert-settings-screen.tsx";
import { PoiBroadcastSettingsScreen } from "./poi-broadcast-settings-screen.tsx";
import type { SettingsPageName } from "./settings-route.ts";
import { useNavigationSettings } from "./use-navigation-settings.ts";

type SettingsPageProps = PageProps<{ page: SettingsPageName }> & {
  config: ConfigManager;
  provider: Pick<LocationProvider, "isInSimulationMode" | "disableSimulationMode">;
};

/** One of the pages behind the list of all settings. */
export function SettingsPage({ args: { page }, config, provider }: SettingsPageProps) {
  const edited = useNavigationSettings(config);
  switch (page) {
    case "DeviationAlertSettingsScreen":
      return <DeviationAlertSettingsScreen {...edited} />;
    case "PoiBroadcastSettingsScreen":
      return <PoiBroadcastSettingsScreen {...edited} />;
    case "DeveloperModeScreen":
      return <DeveloperModeScreen {...edited} provider={provider} />;
    default:
      return <ChoiceSettingsScreen {...edited} page={choicePage(page)} />;
  }
}
