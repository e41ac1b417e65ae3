import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { useNavigationSettings } from "../settings/use-navigation-settings.ts";
import { ToolTile } from "./tool-tile.tsx";

/** Switches on that the places along the way are named. */
export function PlacesTile({ config }: { config: ConfigManager }) {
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
