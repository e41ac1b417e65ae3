import type { LocationProvider } from "../../positioning/location-provider.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../ui/controls/switch-tile.tsx";
import { SettingsSectionTitle } from "./rows/settings-section-title.tsx";
import styles from "./rows/settings-rows.module.css";
import { SimulationModeCard } from "./rows/simulation-mode-card.tsx";
import { SimulationSpeedCard } from "./rows/simulation-speed-card.tsx";
import type { EditedSettings } from "./use-navigation-settings.ts";

type DeveloperModeScreenProps = EditedSettings & {
  provider: Pick<LocationProvider, "isInSimulationMode" | "disableSimulationMode">;
};

const simulationNotes = [
  "点击定位：导航中点击地图可指定位置\n修改模拟设置需要重新开始导航才会生效",
  "自动行走：导航开始后自动沿路线行走\n修改模拟设置需要重新开始导航才会生效",
] as const;

/** For those who try the guidance without walking. */
export function DeveloperModeScreen({ settings, change, provider }: DeveloperModeScreenProps) {
  const { developerMode, useEmulatorNavi, emulatorNaviType, emulatorNaviSpeed, useCustomPositioning } = settings;
  const switchMode = (isOn: boolean) => {
    void change(isOn ? { developerMode: true } : { developerMode: false, useEmulatorNavi: false });
    if (!isOn && provider.isInSimulationMode) void provider.disableSimulationMode();
  };
  return (
    <ScreenFrame title="开发者模式">
      <p className={styles["warning"]}>
        <Icon name="warning" />
        开发者模式仅供测试使用，请勿在实际导航中使用模拟导航功能。
      </p>
      <SwitchTile title="开发者模式" description="启用开发测试功能" isOn={developerMode} onChange={switchMode} />
      {developerMode && (
        <>
          <SettingsSectionTitle>导航测试</SettingsSectionTitle>
          <SwitchTile
            title="模拟导航"
            description="使用虚拟位置测试导航功能"
            isOn={useEmulatorNavi}
            onChange={(isOn) => void change({ useEmulatorNavi: isOn })}
          />
          {useEmulatorNavi && (
            <SimulationModeCard
              selected={emulatorNaviType}
              onChoose={(mode) => void change({ emulatorNaviType: mode })}
            />
          )}
          {useEmulatorNavi && emulatorNaviType === 1 && (
            <SimulationSpeedCard
              value={emulatorNaviSpeed}
              onChange={(speed) => void change({ emulatorNaviSpeed: speed })}
            />
          )}
          <p className={styles["note"]}>
            {useEmulatorNavi
              ? simulationNotes[emulatorNaviType === 0 ? 0 : 1]
              : "开启或关闭模拟导航需要重新开始导航才会生效"}
          </p>
          <SettingsSectionTitle>定位测试</SettingsSectionTitle>
          <p className={styles["note"]}>模拟当前位置：在首页地图上长按即可设置。关闭开发者模式自动恢复真实 GPS。</p>
          <SwitchTile
            title="自定义定位对比"
            description="在地图上显示蓝色融合定位标记，与SDK定位点对比"
            isOn={useCustomPositioning}
            onChange={(isOn) => void change({ useCustomPositioning: isOn })}
          />
          <p className={styles["note"]}>
            开启后，导航和出行页面地图上会显示蓝色标记，表示 IMU+GPS 融合定位的估算位置，与 SDK 黄色定位点实时对比。
          </p>
        </>
      )}
    </ScreenFrame>
  );
}
