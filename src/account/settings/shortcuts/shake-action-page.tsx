import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { shakeActions, type ShakeActionSetting } from "../../../core/configuration/shortcut-config.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { OptionList } from "../options/option-list.tsx";
import { optionsOf } from "../options/option.ts";
import { storeShortcut } from "./store-shortcut.ts";

type ShakeActionPageProps = PageProps<{ current: ShakeActionSetting }, ShakeActionSetting> & { config: ConfigManager };

export function ShakeActionPage({ args, close, config }: ShakeActionPageProps) {
  const { announcer } = useUi();
  const choose = async (action: ShakeActionSetting) => {
    if (await storeShortcut(config, { globalShakeAction: action })) close(action);
    else announcer.announce(translateKey("A00130"));
  };
  const title = translateKey("A00224");
  return (
    <ScreenFrame title={title}>
      <OptionList
        label={title}
        options={optionsOf(shakeActions)}
        selected={args.current}
        onChoose={(action) => void choose(action)}
      />
    </ScreenFrame>
  );
}
