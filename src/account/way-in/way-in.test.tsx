import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { pageRoute } from "../../core/page-route.ts";
import { setPrintHook } from "../../core/print.ts";
import { setServiceAddress, settings } from "../../core/settings.ts";
import type { PhoneOptions } from "../../platform/simulated/phone-options.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { NetworkErrorPage } from "../../ui/network/network-error-page.tsx";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { PushButton } from "../../ui/pieces/push-button.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { showPages } from "../../ui/pages/show-pages.tsx";
import { AgreementSigningScreen } from "../agreements/agreement-signing-screen.tsx";
import { AgreementsService } from "../agreements/agreements-service.ts";
import { startLogin } from "../login/login-fixture.ts";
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

const settingsRoute = pageRoute("/settings");

afterEach(() => {
  setPrintHook(undefined);
  setServiceAddress(undefined);
  Object.assign(settings, { isForDesk: false });
});

async function startApp(options: Partial<PhoneOptions> = {}) {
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

const title = (name: string) => page.getByRole("heading", { name, level: 1 });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const isLoginStart = (line: string) => /开始(自动)?一键登录/.test(line);

test.each([
  { answer: "success", ends: "用户服务协议", press: "同意并继续", starts: 1 },
  { answer: "cancel", ends: "登录", press: "短信登录", starts: 1 },
  { answer: "otherMethod", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 1 },
  { answer: "noNetwork", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "unavailable", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "silent", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "privacyNotChecked", ends: "隐私协议", press: "继续", starts: 1 },
] as const)("the login SDK says $answer: the user stands on $ends", async ({ answer, ends, press, starts }) => {
  const { phone, pages } = await startApp({ loginSdk: answer });
  await expect.element(title(ends)).toBeVisible();
  await expect.element(button(press)).toBeEnabled();
  const shown = pages.top;
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(pages.top.id).toBe(shown.id);
  expect(phone.log.filter(isLoginStart)).toHaveLength(starts);
  // The network is in order: nobody is told otherwise.
  expect(phone.log.join("\n")).not.toContain(`route=${oneClickLoginErrorRoute.name}`);
});

test("whoever gives up a login can choose the next one, and hears it", async () => {
  const { phone, addFault } = await startApp({ loginSdk: "privacyNotChecked" });
  await button("取消").click();
  await expect.element(title("登录")).toHaveFocus();
  await expect.element(page.getByRole("log")).toHaveTextContent("请选择一键登录或短信登录");
  await addFault({ path: "", status: 500 });
  await button("短信登录").click();
  await expect.element(page.getByRole("log")).toHaveTextContent("服务暂时没有响应，请稍后再试。请选择");
  phone.loginSdk = "success";
  await button("一键登录").click();
  await expect.element(title("用户服务协议")).toHaveFocus();
});

test("a login that succeeds after all is not undone by the agreement page that it clears away", async () => {
  const { auth, phone } = await startApp({ loginSdk: "privacyNotChecked" });
  await expect.element(title("隐私协议")).toBeVisible();
  auth.resetProviders();
  await auth.loginWithProvider("atauth");
  await expect.element(title("用户服务协议")).toHaveFocus();
  expect(phone.log.filter(isLoginStart)).toHaveLength(1);
});

test("without a network the login waits, and goes on by itself when it is back", async () => {
  const { phone } = await startApp({ isOnline: false });
  await expect.element(title("无法连接互联网")).toHaveFocus();
  phone.pressBack();
  await expect.element(page.getByRole("log")).toHaveTextContent("再按一次返回键退出");
  phone.setOnline(true);
  await expect.element(title("用户服务协议")).toHaveFocus();
});

test("in a build for the desk, whoever finds no service there names another one, and the login goes on", async () => {
  Object.assign(settings, { isForDesk: true });
  setServiceAddress("https://gone.example");
  await startApp();
  await expect.element(title("无法连接互联网")).toHaveFocus();
  await button("服务地址").click();
  await button("另一个").click();
  await expect.element(title("用户服务协议")).toHaveFocus();
});

test("agreements are signed one by one, and a failure leads back to where it happened", async () => {
  const { addFault } = await startApp();
  await addFault({ path: "v1/agreements/content", status: 500, body: { message: "服务繁忙" } });
  await expect.element(page.getByRole("log")).toHaveTextContent("服务繁忙");
  await expect.element(button("不同意")).toBeEnabled();
  await button("重试").click();
  await addFault({ path: "v1/agreements/sign", body: { code: 5, message: "签不了" } });
  await button("同意并继续").click();
  await expect.element(title("签不了")).toHaveFocus();
  await button("知道了").click();
  await expect.element(title("用户服务协议")).toHaveFocus();
  const read: (string | null)[] = [];
  const listen = ({ target }: FocusEvent) => read.push((target as Element).textContent);
  document.addEventListener("focusin", listen);
  await button("同意并继续").click();
  await expect.element(title("隐私政策")).toHaveFocus();
  await button("同意").click();
  await expect.element(title("主页")).toBeVisible();
  document.removeEventListener("focusin", listen);
  expect(read).toEqual(["同意并继续", "隐私政策", "同意"]);
});

test("a long wait for the login or for a signature is heard, and the reader keeps a place", async () => {
  const { addFault, phone } = await startApp({ loginSdk: "silent" });
  const says = (text: string) => expect.element(page.getByRole("log")).toHaveTextContent(text);
  await says("正在登录，请稍候");
  expect(document.activeElement?.tagName).toBe("H1");
  await says("请稍等");
  phone.loginSdk = "success";
  await button("使用本机号码一键登录").click();
  await addFault({ path: "v1/agreements/sign", delay: 4000 });
  await button("同意并继续").click();
  await says("正在签署");
  await expect.element(button("同意并继续")).toHaveFocus();
  await says("请稍等");
  await expect.element(title("隐私政策")).toHaveFocus();
});

test("whoever refuses an agreement signs nothing any more, is told so, and chooses the next login", async () => {
  const { phone, addFault } = await startApp();
  await expect.element(title("用户服务协议")).toHaveFocus();
  await addFault({ path: "v1/auth/logout", delay: 2000 });
  await button("不同意").click();
  await button("同意并继续").click();
  await expect.element(page.getByRole("log")).toHaveTextContent("正在退出登录");
  await expect.element(title("登录")).toHaveFocus();
  expect(phone.log.join()).not.toContain("signAgreement");
  await expect.element(page.getByRole("log")).toHaveTextContent("您没有同意协议，已退出登录。请选择");
  expect(phone.log.filter(isLoginStart)).toHaveLength(1);
  await button("一键登录").click();
  await expect.element(title("用户服务协议")).toHaveFocus();
});

test("a list of agreements that can't be had keeps nobody out", async () => {
  const { addFault } = await startApp();
  await addFault({ path: "v1/agreements/pending", status: 502 });
  await expect.element(title("主页")).toBeVisible();
});

test("a refused deletion leaves the app and its pages; a login that has run out closes them", async () => {
  const { phone, auth, addFault, pages, storage } = await startApp({ user: "ming" });
  await expect.element(title("主页")).toBeVisible();
  const home = title("主页").element();
  void pages.open(settingsRoute);
  await addFault({ path: "v1/auth/delete", status: 500, delay: 300 });
  await expect(auth.deleteAccount()).rejects.toThrow("账户注销失败");
  // It lies under the settings, the same as before.
  expect(home.isConnected).toBe(true);
  expect(pages.entries).toHaveLength(2);

  await auth.handleTokenExpired((await storage.getAccessToken())!);
  await expect.element(page.getByRole("log")).toHaveTextContent("登录已过期，请重新登录");
  await expect.poll(() => pages.entries).toHaveLength(1);
  await expect.element(title("用户服务协议")).toHaveFocus();
  expect(phone.log.filter(isLoginStart)).toHaveLength(1);
});
