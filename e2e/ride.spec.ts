import { expect, test, type Page } from "@playwright/test";
import { planTrip, toTeaHouse } from "./plan-trip.ts";
import { pressKey } from "./press-key.ts";

const heard = (page: Page) =>
  page.evaluate(() => window.phone!.spoken.filter(({ state }) => state !== "stopped").map(({ text }) => text));
const hears = (page: Page, text: string) => expect.poll(() => heard(page)).toContain(text);

test("a bus of the line that was chosen is left at the right stop, with another tab in front", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await page.getByRole("button", { name: /^导航，/ }).click();
  await planTrip(page, toTeaHouse);
  await page.getByRole("button", { name: /搭乘305路或9路环线/ }).click();
  await page.getByRole("button", { name: "开始导航" }).click();

  // The line is chosen while one still walks to the stop.
  await page.getByRole("button", { name: "全览路线" }).click();
  await page.getByRole("button", { name: "全程" }).click();
  await pressKey(page.getByRole("slider", { name: "线路" }), "ArrowUp");
  await page.getByRole("button", { name: "返回" }).last().click();
  await page.getByRole("button", { name: "我已到达" }).click();
  await hears(page, "您已到达兰舟松月路口");
  // Whoever taps twice gets on, and not off again.
  await page.getByRole("button", { name: "下一步，搭乘9路环线到兰舟白榆路口站" }).dblclick();
  await hears(page, "开往兰舟白榆路口方向，共2站，兰舟白榆路口下车，即将到站会提醒您");
  await expect(page.getByText("还剩2站到兰舟白榆路口下车")).toBeAttached();

  // It is boarded one stop further on.
  await page.evaluate(async () => {
    window.phone!.setPosition({ latitude: 31.19959, longitude: 120.12078 });
    await window.phone!.walker.waitFor("9路环线", 3);
  });
  await expect.poll(() => page.evaluate(() => window.phone!.walker.board())).toBe(true);
  await page.getByRole("button", { name: /^对话，/ }).click();
  await hears(page, "兰舟白榆路口到了，请下车");
  const told = (await heard(page)).filter((text) => /^前方300米是|^即将到达|请下车$/.test(text));
  expect(told).toEqual(["前方300米是兰舟白榆路口", "即将到达兰舟白榆路口", "兰舟白榆路口到了，请下车"]);
  await expect.poll(() => page.evaluate(() => window.phone!.walker.alight())).toBe(true);

  await page.getByRole("button", { name: /^导航，/ }).click();
  await expect(page.getByText("已到达下车站兰舟白榆路口")).toBeVisible();
  await page.getByRole("button", { name: "下一步，步行到听雨奶茶" }).click();
  await expect(page.getByRole("button", { name: "我已到达" })).toBeVisible();
  await expect(page.getByRole("heading", { name: "前往听雨奶茶" })).toBeFocused();
});
