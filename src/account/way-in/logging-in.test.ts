import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { setServiceAddress, settings } from "../../core/settings.ts";
import { pause } from "../../platform/waiting/pause.ts";
import { oneClickLoginErrorRoute } from "./one-click-login-error-route.ts";
import { button, isLoginStart, showWayIn, title } from "./test-way-in.tsx";

test.each([
  { answer: "success", ends: "用户服务协议", press: "同意并继续", starts: 1 },
  { answer: "cancel", ends: "登录", press: "短信登录", starts: 1 },
  { answer: "otherMethod", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 1 },
  { answer: "noNetwork", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "unavailable", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "silent", ends: "短信验证码登录", press: "使用本机号码一键登录", starts: 2 },
  { answer: "privacyNotChecked", ends: "隐私协议", press: "继续", starts: 1 },
] as const)("the login SDK says $answer: the user stands on $ends", async ({ answer, ends, press, starts }) => {
  const { phone, pages } = await showWayIn({ loginSdk: answer });
  await expect.element(title(ends)).toBeVisible();
  await expect.element(button(press)).toBeEnabled();
  const shown = pages.top;
  await pause(1500);
  expect(pages.top.id).toBe(shown.id);
  expect(phone.log.filter(isLoginStart)).toHaveLength(starts);
  // The network is in order: nobody is told otherwise.
  expect(phone.log.join("\n")).not.toContain(`route=${oneClickLoginErrorRoute.name}`);
});

test("whoever gives up a login can choose the next one, and hears it", async () => {
  const { phone, addFault } = await showWayIn({ loginSdk: "privacyNotChecked" });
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
  const { auth, phone } = await showWayIn({ loginSdk: "privacyNotChecked" });
  await expect.element(title("隐私协议")).toBeVisible();
  auth.resetProviders();
  await auth.loginWithProvider("atauth");
  await expect.element(title("用户服务协议")).toHaveFocus();
  expect(phone.log.filter(isLoginStart)).toHaveLength(1);
});

test("without a network the login waits, and goes on by itself when it is back", async () => {
  const { phone } = await showWayIn({ isOnline: false });
  await expect.element(title("无法连接互联网")).toHaveFocus();
  phone.pressBack();
  await expect.element(page.getByRole("log")).toHaveTextContent("再按一次返回键退出");
  phone.setOnline(true);
  await expect.element(title("用户服务协议")).toHaveFocus();
});

test("in a build for the desk, whoever finds no service there names another one, and the login goes on", async () => {
  Object.assign(settings, { isForDesk: true });
  setServiceAddress("https://gone.example");
  await showWayIn();
  await expect.element(title("无法连接互联网")).toHaveFocus();
  await button("服务地址").click();
  await button("另一个").click();
  await expect.element(title("用户服务协议")).toHaveFocus();
});
