import { useEffect, useState, type ReactNode } from "react";
import type { PrivacyConsentService } from "../../core/monitoring/privacy-consent-service.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { StartupLoadingView } from "../way-in/startup-loading-view.tsx";

type PrivacyConsentWrapperProps = {
  consent: PrivacyConsentService;
  /** Draws the page that asks for the consent. */
  ask: (onAgreed: () => void) => ReactNode;
  children: ReactNode;
};

/** Nothing of the app is shown before the user has agreed to the agreements. */
export function PrivacyConsentWrapper({ consent, ask, children }: PrivacyConsentWrapperProps) {
  const [hasAgreed, setHasAgreed] = useState<boolean>();
  useEffect(() => {
    let isShown = true;
    consent.isPrivacyConsentAgreed().then(
      (answer) => isShown && setHasAgreed(answer),
      (error: unknown) => {
        print(() => `❌ PrivacyConsentWrapper: 检查同意状态失败: ${printed(error)}`);
        if (isShown) setHasAgreed(false);
      },
    );
    return () => void (isShown = false);
  }, [consent]);
  if (hasAgreed === undefined) return <StartupLoadingView />;
  return hasAgreed ? children : ask(() => setHasAgreed(true));
}
