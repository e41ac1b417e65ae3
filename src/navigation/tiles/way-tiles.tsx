import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { AppRouteService } from "../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import type { CompassService } from "../../positioning/compass-service.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import type { AddressHere } from "../intent/address-here.ts";
import { troubleText } from "../places/place-text.ts";
import { navigationSettingsRoute } from "../settings/settings-route.ts";
import { HeadingTile } from "./heading-tile.tsx";
import { KeepSpotTile, type KeptSpots } from "./keep-spot-tile.tsx";
import { PlacesTile } from "./places-tile.tsx";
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
