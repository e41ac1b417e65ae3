import { onTestFinished } from "vitest";
import { page } from "vitest/browser";
import { pageRoute } from "../../core/page-route.ts";
import { setPrintHook } from "../../core/print.ts";
import { setServiceAddress, settings } from "../../core/settings.ts";
import type { PhoneOptions } from "../../platform/simulated/phone-options.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { NetworkErrorPage } from "../../ui/network/network-error-page.tsx";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { showPages } from "../../ui/pages/test-pages.tsx";
import { AgreementSigningScreen } from "../agreements/agreement-signing-screen.tsx";
import { AgreementsService } from "../agreements/agreements-service.ts";
import { startLogin } from "../login/test-login.ts";
import { serviceAddressRoute } from "../service-address/service-address-route.ts";
import { smsLoginRoute, type SmsLoginResult } from "../login/sms/sms-login-route.ts";
import { SmsLoginScreen } from "../login/sms/sms-login-screen.tsx";
import { AuthWrapperV2 } from "./auth-wrapper-v2.tsx";
import { LoginScreenV2 } from "./login-screen-v2.tsx";
import { oneClickLoginErrorRoute, type AfterLoginError, type LoginError } from "./one-click-login-error-route.ts";
import { OneClickLoginErrorScreen } from "./one-click-login-error-screen.tsx";
import { PrivacyAgreementDialog } from "../consent/privacy-agreement-dialog.tsx";
import { privacyAgreementRoute } from "../consent/privacy-agreement-route.ts";
import { ServiceProbe } from "./service-probe.ts";

export const settingsRoute = pageRoute("/settings");

/** The way from the start to the main screen, on a phone of its own. */
export async function showWayIn(options: Partial<PhoneOptions> = {}) {
  onTestFinished(() => {
    setPrintHook(undefined);
    setServiceAddress(undefined);
    Object.assign(settings, { isForDesk: false });
  });
  const phone = await createTestPhone(options);
  const login = await startLogin(phone);
  const { auth: authService, http, network, pages, flags, sms } = login;
  const { platform } = phone;
  const agreementsService = new AgreementsService(http, network);
  const serviceProbe = new ServiceProbe(platform.fetch);
  const table = {
    "/home": () => (
      <AuthWrapperV2
        services={{ authService, agreementsService, flags }}
        login={(notice) => <LoginScreenV2 notice={notice} services={{ authService, flags, serviceProbe }} />}
        sign={(signing) => <AgreementSigningScreen {...signing} service={agreementsService} />}
      >
        <h1>主页</h1>
      </AuthWrapperV2>
    ),
    [settingsRoute.name]: () => <h1>设置</h1>,
    [serviceAddressRoute.name]: ({ close }: PageProps) => (
      <PushButton onPress={() => (setServiceAddress(undefined), close())}>另一个</PushButton>
    ),
    [networkErrorRoute.name]: NetworkErrorPage,
    [privacyAgreementRoute.name]: PrivacyAgreementDialog,
    [oneClickLoginErrorRoute.name]: (props: PageProps<LoginError, AfterLoginError>) => (
      <OneClickLoginErrorScreen {...props} services={{ flags, serviceProbe }} />
    ),
    [smsLoginRoute.name]: (props: PageProps<undefined, SmsLoginResult>) => (
      <SmsLoginScreen {...props} provider={sms} flags={flags} />
    ),
  };
  await showPages(table, { phone, pages });
  return { phone, ...login };
}

export const title = (name: string) => page.getByRole("heading", { name, level: 1 });
export const button = (name: string) => page.getByRole("button", { name, exact: true });
export const isLoginStart = (line: string) => /开始(自动)?一键登录/.test(line);
