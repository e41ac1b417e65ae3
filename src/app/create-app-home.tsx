import type { ComponentType } from "react";
import { accountModule } from "../account/account-module.ts";
import { AgreementsService } from "../account/agreements/agreements-service.ts";
import { PrivacyConsentWrapper } from "../account/consent/privacy-consent-wrapper.tsx";
import { PrivacySummaryPage } from "../account/consent/privacy-summary-page.tsx";
import { AuthServiceV2 } from "../account/login/auth-service-v2.ts";
import { AppUpdateManager } from "../account/updates/app-update-manager.ts";
import { updateRoute, versionIntroRoute } from "../account/updates/update-routes.ts";
import { UpdateCheckWrapper } from "../account/updates/update-check-wrapper.tsx";
import { AuthWrapperV2 } from "../account/way-in/auth-wrapper-v2.tsx";
import { agreementSigningRoute, loginRoute } from "../account/way-in/way-in-routes.ts";
import { PrivacyConsentService } from "../core/monitoring/privacy-consent-service.ts";
import type { PageRoute } from "../core/page-route.ts";
import { LoginFlags } from "../core/user/login-flags.ts";
import { PreferenceStore } from "../core/storage/preference-store.ts";
import type { GetService } from "../core/service-registry.ts";
import type { Platform } from "../platform/platform.ts";
import { FeatureModules } from "../ui/modules/feature-modules.ts";
import type { PageProps } from "../ui/pages/page-context.ts";
import type { PageTable } from "../ui/pages/page-stack-view.tsx";
import { createMainScreen } from "./main-screen/create-main-screen.tsx";

/** A page of the table that is shown in place of the main screen: there is nothing to close. */
function pageInPlace<Args>(pages: PageTable, route: PageRoute<Args, void>) {
  const Page = pages[route.name] as ComponentType<PageProps<Args>>;
  return (args: Args) => <Page args={args} close={() => {}} />;
}

/** The app's first page: the gates that everybody passes, and behind them the main screen. */
export function createAppHome(get: GetService, { device, assets }: Platform, pages: PageTable) {
  const consent = get(PrivacyConsentService);
  const preferences = get(PreferenceStore);
  const modules = get(FeatureModules);
  const loadPages = () => modules.open(accountModule);
  const updates = { manager: get(AppUpdateManager), preferences, device, assets, loadPages };
  const introduce = pageInPlace(pages, versionIntroRoute);
  const offer = pageInPlace(pages, updateRoute);
  const gate = { authService: get(AuthServiceV2), agreementsService: get(AgreementsService), flags: get(LoginFlags) };
  const login = pageInPlace(pages, loginRoute);
  const sign = pageInPlace(pages, agreementSigningRoute);
  const MainScreen = createMainScreen(get);
  return () => (
    <PrivacyConsentWrapper
      consent={consent}
      ask={(onAgreed) => <PrivacySummaryPage consent={consent} onAgreed={onAgreed} />}
    >
      <UpdateCheckWrapper services={updates} introduce={introduce} offer={offer}>
        <AuthWrapperV2 services={gate} login={(notice) => login({ notice })} sign={sign}>
          <MainScreen />
        </AuthWrapperV2>
      </UpdateCheckWrapper>
    </PrivacyConsentWrapper>
  );
}
