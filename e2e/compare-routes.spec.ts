import { expect, test } from "@playwright/test";
import { planTrip } from "./plan-trip.ts";
import { pressKey } from "./press-key.ts";

test("ways are heard, compared and chosen, and setting out asks for what it needs", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await page.getByRole("button", { name: /^导航，/ }).click();
  await planTrip(page);
  const routes = page.getByRole("button", { name: /^路线\d。/ });
  await expect(routes.first()).toHaveAccessibleName(/^路线1。\d+分钟。先步行.+再搭乘.+共\d+站。路费\d+元。步行/);
  const spoken = () => page.evaluate(() => window.phone!.spoken.map(({ text }) => text));
  await expect.poll(spoken).toContain("请选择到远山超市的路线");

  const [recommended] = await routes.evaluateAll((all) => all.map((one) => one.ariaLabel));
  const subway = page.getByRole("button", { name: "地铁优先" });
  await pressKey(subway, "Enter");
  await expect(routes.first()).toHaveAccessibleName(/号线/);
  await expect(routes.first()).not.toHaveAccessibleName(recommended!);
  await expect(subway).toBeFocused();

  await page.getByRole("button", { name: "交换起点和终点" }).click();
  await expect(page.getByRole("button", { name: "终点 我的位置" })).toBeVisible();
  await page.getByRole("button", { name: "步行导航" }).click();
  await expect(routes.first()).toHaveAccessibleName(/^路线1。[\d.]+公里，预计\d+分钟/);

  await page.evaluate(() => window.phone!.setPermission("locationWhenInUse", "denied"));
  await page.getByRole("button", { name: "开始导航" }).click();
  await expect(page.getByText("开始导航需要定位权限")).toBeVisible();
  await page.getByRole("button", { name: "返回" }).last().click();
  await expect(page.getByRole("button", { name: "开始导航" })).toBeFocused();
});
