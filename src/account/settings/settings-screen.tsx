import { useState } from "react";
import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import { shakeActions } from "../../core/configuration/shortcut-config.ts";
import { print } from "../../core/print.ts";
import { translateKey } from "../../core/language/translations.ts";
import { navigationSettingsRoute } from "../../navigation/settings/settings-route.ts";
import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import { useShownChange } from "../../ui/behaviours/use-shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { TabFrame } from "../../ui/tabs/tab-frame.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { aboutRoute } from "../about/about-route.ts";
import { helpRoute } from "../help/help-route.ts";
import { accountActionRoute } from "../leaving/account-action-route.ts";
import type { UserProfile } from "../login/user-profile.ts";
import { feedbackRoute } from "../support/feedback-route.ts";
import { AccountHeader } from "./account-header.tsx";
import { debugRoute } from "./debug/debug-route.ts";
import { SpeechRateSlider } from "./rate/speech-rate-slider.tsx";
import { SettingsRow } from "./settings-row.tsx";
import { shakeActionRoute, volumeKeyActionsRoute } from "./shortcuts/shortcut-routes.ts";
import { voiceSettingsRoute } from "./voice/voice-settings-route.ts";

type SettingsScreenProps = TabPageProps & {
  config: ConfigManager;
  readProfile: () => Promise<UserProfile | undefined>;
  speech: DeviceSpeechSynthesizer;
};

/** The settings tab: a list that leads to the pages on which things are set. */
export function SettingsScreen({ tab, config, readProfile, speech }: SettingsScreenProps) {
  const { pages } = useUi();
  const [shortcuts, setShortcuts] = useState(() => config.getConfigDomain("shortcut"));
  const refresh = () => setShortcuts(config.getConfigDomain("shortcut"));
  useShownChange((isShown) => isShown && refresh());
  useTabPage(tab, {
    openRoute: ({ segments }) =>
      print(
        segments.length === 0
          ? "SettingsScreen: handleRoute 收到空 segments，忽略"
          : () => `SettingsScreen: 未知子页面 segment: ${segments[0]}`,
      ),
  });
  return (
    <TabFrame title={translateKey("A00018")}>
      <AccountHeader readProfile={readProfile} />
      <SpeechRateSlider config={config} speech={speech} />
      <SettingsRow label={translateKey("A00077")} onPress={() => void pages.open(voiceSettingsRoute)} />
      <SettingsRow
        label={translateKey("A00225")}
        onPress={() => void pages.open(volumeKeyActionsRoute, shortcuts).then(refresh)}
      />
      <SettingsRow
        label={translateKey("A00224")}
        value={translateKey(shakeActions[shortcuts.globalShakeAction].label)}
        onPress={() => void pages.open(shakeActionRoute, { current: shortcuts.globalShakeAction }).then(refresh)}
      />
      <SettingsRow label={translateKey("A00223")} onPress={() => void pages.open(navigationSettingsRoute)} />
      <SettingsRow label={translateKey("A00084")} onPress={() => void pages.open(feedbackRoute)} />
      <SettingsRow label={translateKey("A00085")} onPress={() => void pages.open(helpRoute)} />
      <SettingsRow label={translateKey("A00086")} onPress={() => void pages.open(aboutRoute)} />
      <SettingsRow label="调试" beginsGroup onPress={() => void pages.open(debugRoute)} />
      <SettingsRow
        label={translateKey("A00087")}
        isAction
        onPress={() => void pages.open(accountActionRoute, { action: "logout" })}
      />
    </TabFrame>
  );
}
