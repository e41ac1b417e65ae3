import { AgreementSigningScreen } from "../account/agreements/agreement-signing-screen.tsx";
import { AgreementsService } from "../account/agreements/agreements-service.ts";
import { AuthServiceV2 } from "../account/login/auth-service-v2.ts";
import { AppUpdateManager } from "../account/updates/app-update-manager.ts";
import { UpdateCheckWrapper } from "../account/updates/update-check-wrapper.tsx";
import { AuthWrapperV2 } from "../account/way-in/auth-wrapper-v2.tsx";
import { LoginScreenV2 } from "../account/way-in/login-screen-v2.tsx";
import { PrivacyConsentWrapper } from "../account/consent/privacy-consent-wrapper.tsx";
import { PrivacySummaryPage } from "../account/consent/privacy-summary-page.tsx";
import { ServiceProbe } from "../account/way-in/service-probe.ts";
import { PrivacyConsentService } from "../core/monitoring/privacy-consent-service.ts";
import { PreferenceStore } from "../core/preference-store.ts";
import type { GetService } from "../core/service-registry.ts";
import type { Platform } from "../platform/platform.ts";
import { createMainScreen } from "./main-screen/create-main-screen.tsx";

/** The app's first page: the gates that everybody passes, and behind them the main screen. */
export function createAppHome(get: GetService, { device, assets }: Platform) {
  const consent = get(PrivacyConsentService);
  const authService = get(AuthServiceV2);
  const agreementsService = get(AgreementsService);
  const preferences = get(PreferenceStore);
  const serviceProbe = get(ServiceProbe);
  const updates = { manager: get(AppUpdateManager), preferences, device, assets };
  const MainScreen = createMainScreen(get);
  return () => (
    <PrivacyConsentWrapper
      consent={consent}
      ask={(onAgreed) => <PrivacySummaryPage consent={consent} onAgreed={onAgreed} />}
    >
      <UpdateCheckWrapper services={updates}>
        <AuthWrapperV2
          services={{ authService, agreementsService, preferences }}
          login={(notice) => <LoginScreenV2 notice={notice} services={{ authService, preferences, serviceProbe }} />}
          sign={(signing) => <AgreementSigningScreen {...signing} service={agreementsService} />}
        >
          <MainScreen />
        </AuthWrapperV2>
      </UpdateCheckWrapper>
    </PrivacyConsentWrapper>
  );
}
