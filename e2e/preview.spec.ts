import { expect, test } from "@playwright/test";
import { planTrip } from "./plan-trip.ts";
import { pressKey } from "./press-key.ts";

test("a walk is learned row by row with its places on the map, and set out on from there", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await page.getByRole("button", { name: /^导航，/ }).click();
  await page.evaluate(() =>
    window.phone!.openLink("kestrova://navigation?action=calculate_routes&destination=望澜第一医院门诊楼"),
  );
  await page.getByRole("button", { name: "路线详情" }).click();
  const rows = page.getByRole("listitem").getByRole("button");
  await expect(rows.first()).toHaveAccessibleName(/^从我的位置向.+出发$/);
  await expect(rows.last()).toHaveAccessibleName("到达 望澜第一医院门诊楼");

  const sight = () =>
    page.evaluate(() => {
      const { maps } = window.phone!;
      const { user, zoom, fit } = maps.record(maps.ids.at(-1)!)!;
      return { heading: user?.heading, zoom, isWhole: fit !== undefined };
    });
  await expect.poll(sight).toMatchObject({ isWhole: true });
  await page.getByRole("button", { name: /^向北行走/ }).click();
  await expect.poll(async () => Math.cos((((await sight()).heading ?? 180) * Math.PI) / 180)).toBeGreaterThan(0.9);
  expect((await sight()).zoom).toBeGreaterThanOrEqual(18);

  await page.evaluate(() => window.phone!.setPermission("locationWhenInUse", "denied"));
  await page.getByRole("button", { name: "开始导航" }).last().click();
  await expect(page.getByText("开始导航需要定位权限")).toBeVisible();
  await page.getByRole("button", { name: "返回" }).last().click();
  await page.evaluate(() => window.phone!.setPermission("locationWhenInUse", "granted"));
  await page.getByRole("button", { name: "开始导航" }).last().click();
  await expect(page.getByRole("heading", { name: "前往望澜第一医院门诊楼" })).toBeVisible();
});

test("another line is read about on each page, and comes along on every way back", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await page.getByRole("button", { name: /^导航，/ }).click();
  await planTrip(page);
  await page.getByRole("button", { name: /搭乘9路环线或305路/ }).click();
  await page.getByRole("button", { name: "路线详情" }).click();
  const line = page.getByRole("slider", { name: "线路" });
  await expect(line).toHaveAttribute("aria-valuetext", "搭乘9路环线公交车");
  await expect(page.getByText(/^兰舟松月路口 上车，.*共3站，预计\d分钟，兰舟雁归路口 下车$/)).toHaveCount(1);

  await page.getByRole("button", { name: "途经站点" }).click();
  await expect(page.getByRole("listitem")).toHaveText([/上车站/, "兰舟望澜大道口兰舟望澜大道口", /./, /下车站/]);
  await pressKey(line, "ArrowUp");
  await expect(line).toHaveAttribute("aria-valuetext", "搭乘305路公交车");
  await page.evaluate(() => window.phone!.pressBack());
  await expect(page.getByRole("heading", { name: "途经站点" })).toHaveCount(0);
  await expect(line).toHaveAttribute("aria-valuetext", "搭乘305路公交车");
  await expect(page.getByText(/开往临湖码头方向/).first()).toBeAttached();
});
