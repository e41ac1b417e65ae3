import { expect, test, type Page } from "@playwright/test";

/** Every text that was said since the last look. */
const newTexts = (page: Page) => page.evaluate(() => window.phone!.spoken.splice(0).map(({ text }) => text));

test("whoever opens the tab hears where they are, which way they turn, and what is missing", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await expect(page.getByRole("navigation")).toBeVisible();
  await page.evaluate(() => window.phone!.setPermission("locationWhenInUse", "permanentlyDenied"));
  await page.getByRole("button", { name: /^导航，/ }).click();
  await page.getByRole("button", { name: "返回" }).click();
  await expect(page.getByText("需要开启定位权限和运动与健身权限，才能导航")).toBeVisible();
  await expect(page.getByRole("button", { name: "去设置" })).toHaveCount(1);

  await page.evaluate(() => {
    window.phone!.toBackground();
    window.phone!.setPermission("locationWhenInUse", "granted");
    window.phone!.spoken.length = 0;
    window.phone!.toForeground();
  });
  await expect(page.getByText("溪桥大道167号附近")).toBeVisible();
  await expect.poll(() => newTexts(page)).toContain("当前位于溪桥大道167号附近");

  await page.evaluate(() => window.phone!.setHeading(0));
  await page.getByRole("button", { name: "北，朝向，已关闭" }).click();
  await expect(page.getByRole("button", { name: "北，朝向，已开启" })).toBeFocused();
  await expect.poll(() => newTexts(page)).toEqual(["朝向已开启"]);
  await page.evaluate(() => window.phone!.setHeading(90));
  await expect.poll(() => newTexts(page)).toEqual(["东90度"]);

  await page.evaluate(() => (window.phone!.walker.hasSatellites = false));
  // The last position still counts for a moment, and a second tap within 300 ms doesn't.
  await expect(async () => {
    await page.getByRole("button", { name: /^对话，/ }).click();
    await expect(page.getByRole("heading", { name: /^对话/ })).toBeVisible({ timeout: 2000 });
    await page.getByRole("button", { name: /^导航，/ }).click();
    await expect(page.getByText("正在获取位置，请稍候")).toBeVisible({ timeout: 2000 });
  }).toPass();
  await page.evaluate(() => {
    window.phone!.setPosition({ latitude: 31.2, longitude: 120.125 });
    window.phone!.walker.hasSatellites = true;
  });
  await expect.poll(() => newTexts(page)).toContain("当前位于兰舟街174号附近");
});
