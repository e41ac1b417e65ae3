import { ConfigManager } from "../core/configuration/config-manager.ts";
import { VolumeShortcutTriggerService } from "../core/shortcuts/volume-shortcut-trigger-service.ts";
import { DebugService } from "../core/debug-service.ts";
import { PreferenceStore } from "../core/preference-store.ts";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { PrivacyAgreementDialog } from "./consent/privacy-agreement-dialog.tsx";
import { privacyAgreementRoute } from "./consent/privacy-agreement-route.ts";
import { helpArticleRoute } from "./help/help-article-route.ts";
import { HelpArticleScreen } from "./help/help-article-screen.tsx";
import { SmsAuthProvider } from "./login/sms/sms-auth-provider.ts";
import { smsLoginRoute } from "./login/sms/sms-login-route.ts";
import { SmsLoginScreen } from "./login/sms/sms-login-screen.tsx";
import { DebugPage } from "./settings/debug/debug-page.tsx";
import { debugRoute } from "./settings/debug/debug-route.ts";
import { SettingsScreen } from "./settings/settings-screen.tsx";
import { ShakeActionPage } from "./settings/shortcuts/shake-action-page.tsx";
import { shakeActionRoute, volumeKeyActionsRoute } from "./settings/shortcuts/shortcut-routes.ts";
import { VolumeKeyActionsPage } from "./settings/shortcuts/volume-key-actions-page.tsx";
import { oneClickLoginErrorRoute } from "./way-in/one-click-login-error-route.ts";
import { OneClickLoginErrorScreen } from "./way-in/one-click-login-error-screen.tsx";
import { ServiceProbe } from "./way-in/service-probe.ts";
import { webPageRoute } from "./web/web-page-route.ts";
import { WebPageScreen } from "./web/web-page-screen.tsx";

export function open({ get }: FeatureSurroundings): FeatureParts {
  const config = get(ConfigManager);
  const preferences = get(PreferenceStore);
  const loginErrorServices = { preferences, serviceProbe: get(ServiceProbe) };
  return {
    Tab: ({ tab }) => <SettingsScreen tab={tab} config={config} hasDebugPage={import.meta.env.DEV} />,
    pages: [
      featurePage(smsLoginRoute, (props) => (
        <SmsLoginScreen {...props} provider={get(SmsAuthProvider)} preferences={preferences} />
      )),
      featurePage(oneClickLoginErrorRoute, (props) => (
        <OneClickLoginErrorScreen {...props} services={loginErrorServices} />
      )),
      featurePage(privacyAgreementRoute, PrivacyAgreementDialog),
      featurePage(webPageRoute, WebPageScreen),
      featurePage(helpArticleRoute, HelpArticleScreen),
      featurePage(shakeActionRoute, (props) => <ShakeActionPage {...props} config={config} />),
      featurePage(volumeKeyActionsRoute, (props) => (
        <VolumeKeyActionsPage {...props} config={config} hasKeys={get(VolumeShortcutTriggerService).hasKeys} />
      )),
      featurePage(debugRoute, () => <DebugPage debug={get(DebugService)} />),
    ],
  };
}
