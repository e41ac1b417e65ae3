import { deviationAngles } from "../../core/configuration/navigation-config.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../ui/controls/switch-tile.tsx";
import { SettingsChoiceList } from "./rows/settings-choice-list.tsx";
import styles from "./rows/settings-rows.module.css";
import type { EditedSettings } from "./use-navigation-settings.ts";

const notes: Readonly<Record<(typeof deviationAngles)[number], string>> = {
  30: "灵敏，轻微偏离即提醒",
  45: "适中，推荐设置",
  60: "宽松，较大偏离才提醒",
  90: "仅在明显走错方向时提醒",
};
const choices = deviationAngles.map((angle) => ({ value: angle, title: `${angle}°`, description: notes[angle] }));

/** Whether somebody who turns off their way is warned, and from which angle. */
export function DeviationAlertSettingsScreen({ settings, change }: EditedSettings) {
  const { enableDeviationAlert, deviationAngle } = settings;
  return (
    <ScreenFrame title="方向偏离提醒">
      <SwitchTile
        title="开启方向偏离提醒"
        description="行走方向偏离路线时语音提醒"
        isOn={enableDeviationAlert}
        onChange={(isOn) => void change({ enableDeviationAlert: isOn })}
      />
      {enableDeviationAlert && (
        <>
          <p className={styles["question"]}>选择偏离角度</p>
          <p className={styles["note"]}>偏离路线超过设定角度时会提醒您调整方向</p>
          <SettingsChoiceList
            label="选择偏离角度"
            choices={choices}
            selected={deviationAngle}
            onChoose={(angle) => void change({ deviationAngle: Number(angle) })}
          />
        </>
      )}
    </ScreenFrame>
  );
}
