import { useEffect, useSyncExternalStore } from "react";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { PoiBroadcastService } from "../../places/along-the-way/poi-broadcast-service.ts";
import { ToolTile } from "../../travel/tool-tile.tsx";

type PlacesTileProps = { places: PoiBroadcastService; config: ConfigManager };

/** Switches on that the places along the way are named. */
export function PlacesTile({ places, config }: PlacesTileProps) {
  const { announcer, platform } = useUi();
  const isOn = useSyncExternalStore(places.onStatus, () => places.poiBroadcastStatus === "running");
  const toggle = async () => {
    announcer.announce(isOn ? "沿途播报已关闭" : "沿途播报已开启");
    try {
      await config.updateConfigDomain("navigation", {
        ...config.getConfigDomain("navigation"),
        enablePoiBroadcast: !isOn,
      });
    } catch (error) {
      print(() => `WalkingSegmentView: 更新 POI 播报配置失败 - ${printed(error)}`);
    }
    if (isOn) await places.stopPoiAnnouncements();
    else places.startPoiAnnouncements(platform.screenReader.isOn);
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

/** Who has them on hears them on each walk, and not after it. */
export function usePlacesAlongTheWay(places: PoiBroadcastService) {
  const { platform } = useUi();
  useEffect(() => {
    if (places.poiBroadcastStatus !== "stopped") return;
    places.startPoiAnnouncements(platform.screenReader.isOn);
    return () => void places.stopPoiAnnouncements();
  }, [places, platform]);
}
