import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { button, isLoginStart, settingsRoute, showWayIn, title } from "./test-way-in.tsx";

test("agreements are signed one by one, and a failure leads back to where it happened", async () => {
  const { addFault } = await showWayIn();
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
  const { addFault, phone } = await showWayIn({ loginSdk: "silent" });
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
  const { phone, addFault } = await showWayIn();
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
  const { addFault } = await showWayIn();
  await addFault({ path: "v1/agreements/pending", status: 502 });
  await expect.element(title("主页")).toBeVisible();
});

test("a refused deletion leaves the app and its pages; a login that has run out closes them", async () => {
  const { phone, auth, addFault, pages, storage } = await showWayIn({ user: "ming" });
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
