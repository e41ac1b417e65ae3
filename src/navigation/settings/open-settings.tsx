import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { LocationProvider } from "../../positioning/location-provider.ts";
import { featurePage, type FeaturePage, type FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import { NavigationSettingsScreen } from "./navigation-settings-screen.tsx";
import { SettingsPage } from "./settings-page.tsx";
import { navigationSettingRoute, navigationSettingsRoute } from "./settings-route.ts";

/** How a walk is guided, and what is told along the way. */
export function settingsPages({ get }: Pick<FeatureSurroundings, "get">): readonly FeaturePage[] {
  const config = get(ConfigManager);
  return [
    featurePage(navigationSettingsRoute, () => <NavigationSettingsScreen config={config} />),
    featurePage(navigationSettingRoute, (props) => (
      <SettingsPage {...props} config={config} provider={get(LocationProvider)} />
    )),
  ];
}
