import { ConfigManager } from "../core/configuration/config-manager.ts";
import { VolumeShortcutTriggerService } from "../core/shortcuts/volume-shortcut-trigger-service.ts";
import { appReviewServiceKey } from "../core/feature-usage.ts";
import { httpClientKey } from "../core/cloud/http-client.ts";
import { ServiceAddress } from "../core/cloud/service-address.ts";
import { DebugService } from "../core/debug-service.ts";
import { LoginFlags } from "../core/user/login-flags.ts";
import { VibrateService } from "../speech/sounds/vibrate-service.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { DeviceSpeechVoiceManager } from "../speech/output/voices/device-speech-voice-manager.ts";
import { InstalledEngines } from "../speech/output/voices/installed-engines.ts";
import { confirmRoute } from "../ui/confirmation/confirm-route.ts";
import { ConfirmScreen } from "../ui/confirmation/confirm-screen.tsx";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { aboutRoute } from "./about/about-route.ts";
import { AboutScreen } from "./about/about-screen.tsx";
import { AgreementSigningScreen } from "./agreements/agreement-signing-screen.tsx";
import { AgreementsService } from "./agreements/agreements-service.ts";
import { PrivacyAgreementDialog } from "./consent/privacy-agreement-dialog.tsx";
import { privacyAgreementRoute } from "./consent/privacy-agreement-route.ts";
import { helpArticleRoute } from "./help/help-article-route.ts";
import { HelpArticleScreen } from "./help/help-article-screen.tsx";
import { helpRoute } from "./help/help-route.ts";
import { HelpScreen } from "./help/help-screen.tsx";
import { AccountActionConfirmScreen } from "./leaving/account-action-confirm-screen.tsx";
import { accountActionRoute, accountDeletionInfoRoute } from "./leaving/account-action-route.ts";
import { AccountDeletionInfoScreen } from "./leaving/account-deletion-info-screen.tsx";
import { AuthServiceV2 } from "./login/auth-service-v2.ts";
import { SmsAuthProvider } from "./login/sms/sms-auth-provider.ts";
import { smsLoginRoute } from "./login/sms/sms-login-route.ts";
import { SmsLoginScreen } from "./login/sms/sms-login-screen.tsx";
import { ServiceAddressPage } from "./service-address/service-address-page.tsx";
import { serviceAddressRoute } from "./service-address/service-address-route.ts";
import { DebugPage } from "./settings/debug/debug-page.tsx";
import { debugRoute } from "./settings/debug/debug-route.ts";
import { SettingsScreen } from "./settings/settings-screen.tsx";
import { ShakeActionPage } from "./settings/shortcuts/shake-action-page.tsx";
import { shakeActionRoute, volumeKeyActionsRoute } from "./settings/shortcuts/shortcut-routes.ts";
import { VolumeKeyActionsPage } from "./settings/shortcuts/volume-key-actions-page.tsx";
import { voiceSettingsRoute } from "./settings/voice/voice-settings-route.ts";
import { VoiceSettingsScreen } from "./settings/voice/voice-settings-screen.tsx";
import { CustomerServiceCode } from "./support/customer-service-code.ts";
import { feedbackRoute } from "./support/feedback-route.ts";
import { FeedbackScreen } from "./support/feedback-screen.tsx";
import { WeChatCustomerService } from "./support/wechat-customer-service.ts";
import { oneClickLoginErrorRoute } from "./way-in/one-click-login-error-route.ts";
import { OneClickLoginErrorScreen } from "./way-in/one-click-login-error-screen.tsx";
import { ServiceProbe } from "./way-in/service-probe.ts";
import { createReviewService } from "./updates/create-review-service.ts";
import { updateRoute, versionIntroRoute } from "./updates/update-routes.ts";
import { UpdateScreen } from "./updates/update-screen.tsx";
import { VersionIntroScreen } from "./updates/version-intro-screen.tsx";
import { LoginScreenV2 } from "./way-in/login-screen-v2.tsx";
import { agreementSigningRoute, loginRoute } from "./way-in/way-in-routes.ts";
import { aboutMenu, helpQuestions } from "./web/served-menu.ts";
import { webPageRoute } from "./web/web-page-route.ts";
import { WebPageScreen } from "./web/web-page-screen.tsx";

export function open({ registry, get, platform }: FeatureSurroundings): FeatureParts {
  registry.registerLazySingleton(appReviewServiceKey, () => createReviewService(get, platform));
  const config = get(ConfigManager);
  const auth = get(AuthServiceV2);
  const flags = get(LoginFlags);
  const loginErrorServices = { flags, serviceProbe: get(ServiceProbe) };
  const loginServices = { authService: auth, ...loginErrorServices };
  const readProfile = () => auth.getCurrentUserProfile();
  const leaving = { auth, vibrate: get(VibrateService).lightImpactFeedback };
  const serviceAddress = get(ServiceAddress);
  const fetch = serviceAddress.bind(platform.fetch);
  const support = {
    weChat: new WeChatCustomerService(platform.channels),
    code: new CustomerServiceCode(platform.files, fetch),
  };
  const mainSpeech = get(DeviceSpeechSynthesizerManager);
  const voices = {
    voiceManager: new DeviceSpeechVoiceManager(platform.channels, get(InstalledEngines), mainSpeech),
    config,
  };
  const tabServices = { config, readProfile, speech: mainSpeech.createSynthesizer() };
  const questions = helpQuestions(fetch);
  const menu = aboutMenu(fetch);
  serviceAddress.changes.add(() => {
    for (const learnt of [questions, menu, support.code]) learnt.forget();
  });
  const moving = { address: serviceAddress, http: get(httpClientKey), auth };
  return {
    Tab: ({ tab }) => <SettingsScreen tab={tab} {...tabServices} />,
    pages: [
      featurePage(loginRoute, ({ args }) => <LoginScreenV2 {...args} services={loginServices} />),
      featurePage(agreementSigningRoute, ({ args }) => (
        <AgreementSigningScreen {...args} service={get(AgreementsService)} />
      )),
      featurePage(smsLoginRoute, (props) => (
        <SmsLoginScreen {...props} provider={get(SmsAuthProvider)} flags={flags} />
      )),
      featurePage(oneClickLoginErrorRoute, (props) => (
        <OneClickLoginErrorScreen {...props} services={loginErrorServices} />
      )),
      featurePage(privacyAgreementRoute, PrivacyAgreementDialog),
      featurePage(webPageRoute, WebPageScreen),
      featurePage(helpRoute, () => <HelpScreen questions={questions} />),
      featurePage(helpArticleRoute, HelpArticleScreen),
      featurePage(aboutRoute, () => <AboutScreen menu={menu} />),
      featurePage(voiceSettingsRoute, () => <VoiceSettingsScreen {...voices} />),
      featurePage(shakeActionRoute, (props) => <ShakeActionPage {...props} config={config} />),
      featurePage(volumeKeyActionsRoute, (props) => (
        <VolumeKeyActionsPage {...props} config={config} hasKeys={get(VolumeShortcutTriggerService).hasKeys} />
      )),
      featurePage(versionIntroRoute, ({ args }) => <VersionIntroScreen {...args} />),
      featurePage(updateRoute, ({ args }) => <UpdateScreen {...args} />),
      featurePage(confirmRoute, ConfirmScreen),
      featurePage(feedbackRoute, () => <FeedbackScreen {...support} />),
      featurePage(accountDeletionInfoRoute, AccountDeletionInfoScreen),
      featurePage(accountActionRoute, (props) => <AccountActionConfirmScreen {...props} services={leaving} />),
      featurePage(debugRoute, () => <DebugPage debug={get(DebugService)} />),
      featurePage(serviceAddressRoute, (props) => <ServiceAddressPage {...props} services={moving} />),
    ],
  };
}
