import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import { mapStyleTypes, mapTrackingModes, shakeBroadcastModes } from "../../core/configuration/navigation-config.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../ui/controls/switch-tile.tsx";
import { SettingsLinkRow } from "./rows/settings-link-row.tsx";
import { SettingsSectionTitle } from "./rows/settings-section-title.tsx";
import { navigationSettingRoute, type SettingsPageName } from "./settings-route.ts";
import { useNavigationSettings } from "./use-navigation-settings.ts";

/** Every setting of the guidance with its present value. */
export function NavigationSettingsScreen({ config }: { config: ConfigManager }) {
  const { pages } = useUi();
  const { settings, change } = useNavigationSettings(config);
  const open = (page: SettingsPageName) => () => void pages.open(navigationSettingRoute, { page });
  const { enableDeviationAlert, deviationAngle, enablePoiBroadcast, developerMode, useEmulatorNavi } = settings;
  const onOrOff = (isOn: boolean) => (isOn ? "已开启" : "已关闭");
  return (
    <ScreenFrame title="导航设置">
      <SettingsSectionTitle>播报设置</SettingsSectionTitle>
      <SettingsLinkRow
        title="播报距离"
        value={`每${settings.distanceInterval}米播报一次`}
        onPress={open("DistanceIntervalSettingsScreen")}
      />
      <SettingsLinkRow
        title="方向偏离提醒"
        value={enableDeviationAlert ? `偏离${deviationAngle}°时提醒` : "已关闭"}
        onPress={open("DeviationAlertSettingsScreen")}
      />
      <SwitchTile
        title="开始时校准方向"
        description="导航开始前先引导您转向正确方向"
        isOn={settings.calibrateDirectionOnStart}
        onChange={(isOn) => void change({ calibrateDirectionOnStart: isOn })}
      />
      <SwitchTile
        title="震动反馈"
        description="转弯、偏离、到达时震动提示"
        isOn={settings.enableVibration}
        onChange={(isOn) => void change({ enableVibration: isOn })}
      />
      <SwitchTile
        title="朝向度数"
        description={settings.compassSpeakDegrees ? '播报"东北，45度"' : '仅播报"东北"'}
        isOn={settings.compassSpeakDegrees}
        onChange={(isOn) => void change({ compassSpeakDegrees: isOn })}
      />
      <SettingsLinkRow
        title="沿途播报"
        value={onOrOff(enablePoiBroadcast)}
        isHighlighted={enablePoiBroadcast}
        onPress={open("PoiBroadcastSettingsScreen")}
      />
      <SettingsLinkRow
        title="摇一摇"
        value={shakeBroadcastModes[settings.shakeBroadcastMode]}
        onPress={open("ShakeBroadcastSettingsScreen")}
      />
      <SettingsSectionTitle>地图设置</SettingsSectionTitle>
      <SettingsLinkRow
        title="地图图层"
        value={mapStyleTypes[settings.mapStyleType].label}
        onPress={open("MapStyleSettingsScreen")}
      />
      <SettingsLinkRow
        title="导航视角"
        value={mapTrackingModes[settings.mapTrackingMode]}
        onPress={open("MapTrackingSettingsScreen")}
      />
      <SettingsSectionTitle>开发者</SettingsSectionTitle>
      <SettingsLinkRow
        title="开发者模式"
        value={developerMode && useEmulatorNavi ? "模拟导航已开启" : onOrOff(developerMode)}
        isHighlighted={developerMode}
        onPress={open("DeveloperModeScreen")}
      />
    </ScreenFrame>
  );
}
