import AxeBuilder from "@axe-core/playwright";
import { expect, test, type Page } from "@playwright/test";

/** Tab by tab, as somebody does who uses no mouse. */
async function pressByKeyboard(page: Page, name: string) {
  const control = page.getByRole("button", { name, exact: true });
  for (let tabs = 0; tabs < 15; tabs++) {
    if (await control.evaluate((element) => element === document.activeElement)) return page.keyboard.press("Enter");
    await page.keyboard.press("Tab");
  }
  throw new Error(`Tab never reaches ${name}`);
}

async function expectPage(page: Page, title: string) {
  await expect(page.getByRole("heading", { name: title, level: 1 })).toBeFocused();
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);
}

test("with the keyboard alone from the first start to the main screen, and straight there the next time", async ({
  page,
}) => {
  await page.goto("/?phone=simulated&link=kestrova://chat");
  await expectPage(page, "用户协议与隐私政策概要");
  await expect(page.getByRole("main")).toMatchAriaSnapshot(`
    - main:
      - heading "用户协议与隐私政策概要" [level=1]
      - paragraph: /感谢您使用Kestrova/
      - paragraph: 为了提供完整服务，我们将申请以下权限：
      - paragraph: /相机权限/
      - paragraph: /麦克风权限/
      - paragraph: /定位权限/
      - paragraph: /运动与健身权限/
      - link "用户服务协议"
      - link "隐私政策"
      - button "同意"
      - button "不同意"
  `);
  await pressByKeyboard(page, "同意");
  await expectPage(page, "新版本介绍");
  await pressByKeyboard(page, "知道了");

  await expectPage(page, "用户服务协议");
  await pressByKeyboard(page, "同意并继续");
  await expectPage(page, "隐私政策");
  await pressByKeyboard(page, "同意");

  const tabs = page.getByRole("navigation", { name: "标签栏" });
  // What the link asked for has waited.
  await expect(tabs.locator("[aria-current]")).toHaveText("对话");
  await page.reload();
  await expect(tabs).toBeVisible();
  const log = await page.evaluate(() => window.phone!.log.join("\n"));
  expect(log).not.toContain("创建新的登录界面");
});

test("every page that a failed login leads to passes axe, also with large texts", async ({ page }) => {
  await page.goto("/?phone=simulated&online=false");
  await page.getByRole("button", { name: "同意", exact: true }).click();
  await page.getByRole("button", { name: "知道了" }).click();
  await page.evaluate(() => window.phone!.setTextScale(2));
  await expectPage(page, "无法连接互联网");
  const spoken = () => page.evaluate(() => window.phone!.spoken.map(({ text }) => text));
  await expect.poll(spoken).toContain("无法连接互联网，请检查网络授权或网络设置");
  await page.evaluate(() => {
    window.phone!.loginSdk = "privacyNotChecked";
    window.phone!.setOnline(true);
  });
  await expectPage(page, "隐私协议");
  await pressByKeyboard(page, "取消");
  await expectPage(page, "登录");
  await pressByKeyboard(page, "一键登录");
  await expectPage(page, "用户服务协议");
});

test("whoever does not agree leaves the app, and is asked again the next time", async ({ page }) => {
  await page.goto("/?phone=simulated");
  await page.getByRole("button", { name: "不同意" }).click();
  await expect(page.getByRole("heading", { name: "已退出 Kestrova" })).toBeVisible();
  await page.goto("/?phone=simulated");
  await expectPage(page, "用户协议与隐私政策概要");
});
