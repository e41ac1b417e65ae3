import { poiBroadcastDistances } from "../../core/configuration/navigation-config.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../ui/controls/switch-tile.tsx";
import { poiCategories, togglePoiCategory } from "../places/along-the-way/poi-categories.ts";
import { PoiCategoryCheckRow } from "./rows/poi-category-check-row.tsx";
import { SettingsChoiceList } from "./rows/settings-choice-list.tsx";
import styles from "./rows/settings-rows.module.css";
import { SettingsSectionTitle } from "./rows/settings-section-title.tsx";
import type { EditedSettings } from "./use-navigation-settings.ts";

const ranges = poiBroadcastDistances.map((metres) => ({ value: metres, title: `${metres}米` }));

/** Which of the places along the way are named, and how. */
export function PoiBroadcastSettingsScreen({ settings, change }: EditedSettings) {
  const { enablePoiBroadcast, poiBroadcastDirection, poiBroadcastDistance } = settings;
  const { poiTypeFilterMode, poiBroadcastTypes } = settings;
  const hasAll = poiTypeFilterMode === "all";
  return (
    <ScreenFrame title="沿途播报设置">
      <SwitchTile
        title="启用沿途播报"
        description={enablePoiBroadcast ? "正在播报周边地点和道路" : "开启后自动播报周边信息"}
        isOn={enablePoiBroadcast}
        onChange={(isOn) => void change({ enablePoiBroadcast: isOn })}
      />
      {enablePoiBroadcast && (
        <>
          <SettingsSectionTitle>播报内容</SettingsSectionTitle>
          <SwitchTile
            title="播报方位"
            description="播报地点在左边还是右边"
            isOn={poiBroadcastDirection}
            onChange={(isOn) => void change({ poiBroadcastDirection: isOn })}
          />
          <div className={styles["card"]}>
            <p>播报距离</p>
            <p className={styles["note"]}>{poiBroadcastDistance}米范围内的地点会被播报</p>
            <SettingsChoiceList
              look="chips"
              label="播报距离"
              choices={ranges}
              selected={poiBroadcastDistance}
              onChoose={(metres) => void change({ poiBroadcastDistance: Number(metres) })}
            />
          </div>
          <SettingsSectionTitle>播报类型</SettingsSectionTitle>
          <p className={styles["note"]}>选择要播报的地点类型</p>
          <div className={styles["card"]}>
            <PoiCategoryCheckRow
              label="全部"
              isChecked={hasAll}
              onPress={() => void change({ poiTypeFilterMode: "all" })}
            />
            {poiCategories.map(({ codes, label }) => (
              <PoiCategoryCheckRow
                key={codes}
                label={label}
                isChecked={hasAll || poiBroadcastTypes.includes(codes)}
                onPress={() => void change(togglePoiCategory(settings, codes))}
              />
            ))}
          </div>
        </>
      )}
    </ScreenFrame>
  );
}
