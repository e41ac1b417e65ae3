import type { FeatureModule } from "../ui/modules/feature-module.ts";
import { confirmRoute } from "../ui/confirmation/confirm-route.ts";
import { privacyAgreementRoute } from "./consent/privacy-agreement-route.ts";
import { aboutRoute } from "./about/about-route.ts";
import { helpArticleRoute } from "./help/help-article-route.ts";
import { helpRoute } from "./help/help-route.ts";
import { accountActionRoute, accountDeletionInfoRoute } from "./leaving/account-action-route.ts";
import { smsLoginRoute } from "./login/sms/sms-login-route.ts";
import { serviceAddressRoute } from "./service-address/service-address-route.ts";
import { debugRoute } from "./settings/debug/debug-route.ts";
import { shakeActionRoute, volumeKeyActionsRoute } from "./settings/shortcuts/shortcut-routes.ts";
import { voiceSettingsRoute } from "./settings/voice/voice-settings-route.ts";
import { feedbackRoute } from "./support/feedback-route.ts";
import { oneClickLoginErrorRoute } from "./way-in/one-click-login-error-route.ts";
import { updateRoute, versionIntroRoute } from "./updates/update-routes.ts";
import { agreementSigningRoute, loginRoute } from "./way-in/way-in-routes.ts";
import { webPageRoute } from "./web/web-page-route.ts";

export const accountModule: FeatureModule = {
  name: "account",
  tab: "settings",
  routes: [
    loginRoute,
    agreementSigningRoute,
    versionIntroRoute,
    updateRoute,
    confirmRoute,
    smsLoginRoute,
    oneClickLoginErrorRoute,
    privacyAgreementRoute,
    webPageRoute,
    helpRoute,
    helpArticleRoute,
    aboutRoute,
    voiceSettingsRoute,
    shakeActionRoute,
    volumeKeyActionsRoute,
    debugRoute,
    serviceAddressRoute,
    feedbackRoute,
    accountDeletionInfoRoute,
    accountActionRoute,
  ],
  destinations: [{ path: "settings", intentAlias: "open_settings", label: "设置" }],
  load: () => import("./open-account.tsx"),
};
