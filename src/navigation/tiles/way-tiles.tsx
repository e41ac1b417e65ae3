import { useSyncExternalStore } from "react";
import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { AppRouteService } from "../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import type { CompassService } from "../../positioning/compass-service.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { AddressHere } from "../intent/address-here.ts";
import { troubleText } from "../places/place-text.ts";
import { navigationSettingsRoute } from "../settings/settings-route.ts";
import { useNavigationSettings } from "../settings/use-navigation-settings.ts";
import { KeepSpotTile, type KeptSpots } from "./keep-spot-tile.tsx";
import { ToolTile } from "./tool-tile.tsx";

type WayTilesProps = KeptSpots & {
  services: {
    readonly compass: CompassService;
    readonly config: ConfigManager;
    readonly here: Pick<AddressHere, "getOnceLocation">;
    readonly provider: LocationProvider;
    readonly routes: AppRouteService;
  };
};

const trafficLights = appRouteTarget(["recognition", "trafficLightDetection"]);

/** What is at hand before a walk and on it. */
export function WayTiles({ services, ...spots }: WayTilesProps) {
  const { pages } = useUi();
  const { compass, config, here, provider, routes } = services;
  return (
    <>
      <HeadingTile compass={compass} />
      <PlacesTile config={config} />
      <KeepSpotTile
        here={() => provider.here}
        trouble={() => troubleText(provider.trouble)}
        find={() => here.getOnceLocation()}
        {...spots}
      />
      <ToolTile
        icon="traffic-light"
        label="红绿灯"
        spokenLabel="人行红绿灯"
        onPress={() => routes.validateAndDispatch(trafficLights)}
      />
      <ToolTile icon="settings" label="导航设置" onPress={() => void pages.open(navigationSettingsRoute)} />
    </>
  );
}

/** Shows the direction, and switches on that it is said at each turn. It alone is drawn anew when the user turns. */
function HeadingTile({ compass }: { compass: CompassService }) {
  const { announcer } = useUi();
  const word = useSyncExternalStore(compass.onChange, () => compass.word);
  const isEnabled = useSyncExternalStore(compass.onChange, () => compass.isEnabled);
  const label = word ? `${word}，朝向` : "朝向";
  const toggle = () => {
    announcer.announce(isEnabled ? "朝向已关闭" : "朝向已开启");
    void compass.toggleCompass(true);
  };
  return (
    <ToolTile
      icon="compass"
      label={label}
      spokenLabel={`${label}，${isEnabled ? "已开启" : "已关闭"}`}
      isOn={isEnabled}
      onPress={toggle}
    />
  );
}

/** Switches on that the places along the way are named. */
function PlacesTile({ config }: { config: ConfigManager }) {
  const { announcer } = useUi();
  const { settings, change } = useNavigationSettings(config);
  const isOn = settings.enablePoiBroadcast;
  const toggle = async () => {
    if (await change({ enablePoiBroadcast: !isOn })) announcer.announce(isOn ? "沿途播报已关闭" : "沿途播报已开启");
  };
  return (
    <ToolTile
      icon="volume"
      label="沿途播报"
      spokenLabel={`沿途播报，${isOn ? "已开启" : "已关闭"}`}
      isOn={isOn}
      onPress={() => void toggle()}
    />
  );
}
