import { useState } from "react";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { volumeKeyActions } from "../../../core/configuration/shortcut-config.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { chooseOption } from "../options/option-sheet.tsx";
import { optionsOf } from "../options/option.ts";
import { SettingsRow } from "../settings-row.tsx";
import type { VolumeKeyActions } from "./shortcut-routes.ts";
import { storeShortcut } from "./store-shortcut.ts";
import styles from "./volume-key-actions-page.module.css";

const keys = [
  { label: "A00236", field: "recognitionVolumeUpAction" },
  { label: "A00237", field: "recognitionVolumeDownAction" },
] as const;

type VolumeKeyActionsPageProps = PageProps<VolumeKeyActions> & { config: ConfigManager; hasKeys: boolean };

export function VolumeKeyActionsPage({ args, config, hasKeys }: VolumeKeyActionsPageProps) {
  const { pages, announcer } = useUi();
  const [actions, setActions] = useState(args);
  const choose = (field: keyof VolumeKeyActions) =>
    chooseOption(pages, {
      title: translateKey("A00238"),
      options: optionsOf(volumeKeyActions),
      selected: actions[field],
      store: async (action) => {
        if (await storeShortcut(config, { [field]: action })) setActions((others) => ({ ...others, [field]: action }));
        else announcer.announce(translateKey("A00130"));
      },
    });
  return (
    <ScreenFrame title={translateKey("A00225")}>
      <p className={styles["explanation"]}>{translateKey("A00235")}</p>
      {!hasKeys && <p className={styles["explanation"]}>浏览器用不了音量键。这里选的操作，要在手机应用里才有效。</p>}
      {keys.map(({ label, field }) => (
        <SettingsRow
          key={field}
          label={translateKey(label)}
          value={translateKey(volumeKeyActions[actions[field]].label)}
          onPress={() => void choose(field)}
        />
      ))}
    </ScreenFrame>
  );
}
