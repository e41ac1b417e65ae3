import { SmsAuthProvider } from "../account/login/sms/sms-auth-provider.ts";
import { smsLoginRoute } from "../account/login/sms/sms-login-route.ts";
import { helpArticleRoute } from "../account/help/help-article-route.ts";
import { DevicePermissions } from "../ui/permissions/device-permissions.ts";
import { PermissionRequestPage } from "../ui/permissions/permission-request-page.tsx";
import { permissionRequestRoute } from "../ui/permissions/permission-request-route.ts";
import { DebugPage } from "../account/settings/debug/debug-page.tsx";
import { debugRoute } from "../account/settings/debug/debug-route.ts";
import { ShakeActionPage } from "../account/settings/shortcuts/shake-action-page.tsx";
import { shakeActionRoute, volumeKeyActionsRoute } from "../account/settings/shortcuts/shortcut-routes.ts";
import { VolumeKeyActionsPage } from "../account/settings/shortcuts/volume-key-actions-page.tsx";
import { OneClickLoginErrorScreen } from "../account/way-in/one-click-login-error-screen.tsx";
import { oneClickLoginErrorRoute } from "../account/way-in/one-click-login-error-route.ts";
import { PrivacyAgreementDialog } from "../account/consent/privacy-agreement-dialog.tsx";
import { privacyAgreementRoute } from "../account/consent/privacy-agreement-route.ts";
import { ServiceProbe } from "../account/way-in/service-probe.ts";
import { webPageRoute } from "../account/web/web-page-route.ts";
import { UserAgent } from "../agents/speaking/user-agent.ts";
import { ConfigManager } from "../core/configuration/config-manager.ts";
import { DebugService } from "../core/debug-service.ts";
import { PreferenceStore } from "../core/preference-store.ts";
import type { PageRoute } from "../core/page-route.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { spokenNavigationRoute } from "../navigation/voice-button/spoken-navigation-route.ts";
import { NetworkErrorPage } from "../ui/network/network-error-page.tsx";
import { networkErrorRoute } from "../ui/network/network-error-route.ts";
import { lazyPage } from "../ui/pages/lazy-page.tsx";
import type { PageProps } from "../ui/pages/page-context.ts";
import type { PageTable } from "../ui/pages/page-stack-view.tsx";
import { ScreenFrame } from "../ui/pieces/screen-frame.tsx";
import { albumImageRecognitionRoute } from "../vision/album/album-image-recognition-route.ts";
import { createAppHome } from "./create-app-home.tsx";
import { createVoiceInteraction } from "./register-listening.ts";

const SpokenNavigationPage = lazyPage(
  async () => (await import("../navigation/voice-button/spoken-navigation-page.tsx")).SpokenNavigationPage,
);
const SmsLoginScreen = lazyPage(async () => (await import("../account/login/sms/sms-login-screen.tsx")).SmsLoginScreen);
const WebPageScreen = lazyPage(async () => (await import("../account/web/web-page-screen.tsx")).WebPageScreen);

const HelpArticleScreen = lazyPage(
  async () => (await import("../account/help/help-article-screen.tsx")).HelpArticleScreen,
);

/** Every page by its route, with the services it works with. */
export function createPageTable(registry: ServiceRegistry): PageTable {
  const config = registry.resolve(ConfigManager);
  const loginErrorServices = {
    preferences: registry.resolve(PreferenceStore),
    serviceProbe: registry.resolve(ServiceProbe),
  };
  return {
    "/main": createAppHome(registry),
    [networkErrorRoute.name]: NetworkErrorPage,
    [webPageRoute.name]: (props: PropsOf<typeof webPageRoute>) => <WebPageScreen {...props} />,
    [smsLoginRoute.name]: (props: PropsOf<typeof smsLoginRoute>) => (
      <SmsLoginScreen
        {...props}
        provider={registry.resolve(SmsAuthProvider)}
        preferences={registry.resolve(PreferenceStore)}
      />
    ),
    [oneClickLoginErrorRoute.name]: (props: PropsOf<typeof oneClickLoginErrorRoute>) => (
      <OneClickLoginErrorScreen {...props} services={loginErrorServices} />
    ),
    [privacyAgreementRoute.name]: PrivacyAgreementDialog,
    [permissionRequestRoute.name]: (props: PropsOf<typeof permissionRequestRoute>) => (
      <PermissionRequestPage {...props} devicePermissions={registry.resolve(DevicePermissions)} />
    ),
    [shakeActionRoute.name]: (props: PropsOf<typeof shakeActionRoute>) => (
      <ShakeActionPage {...props} config={config} />
    ),
    [volumeKeyActionsRoute.name]: (props: PropsOf<typeof volumeKeyActionsRoute>) => (
      <VolumeKeyActionsPage {...props} config={config} />
    ),
    [debugRoute.name]: () => <DebugPage debug={registry.resolve(DebugService)} />,
    [helpArticleRoute.name]: (props: PropsOf<typeof helpArticleRoute>) => <HelpArticleScreen {...props} />,
    [albumImageRecognitionRoute.name]: SharedPicturePage,
    [spokenNavigationRoute.name]: () => (
      <SpokenNavigationPage
        createVoiceInteraction={() => createVoiceInteraction(registry)}
        speech={registry.resolve(UserAgent)}
      />
    ),
  };
}

type PropsOf<Route> = Route extends PageRoute<infer Args, infer Result> ? PageProps<Args, Result> : never;

/** Says at once what can't be done with a shared picture: the title is what the screen reader begins with. */
function SharedPicturePage() {
  return <ScreenFrame title="还不能识别分享来的图片">{null}</ScreenFrame>;
}
