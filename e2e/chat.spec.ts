import AxeBuilder from "@axe-core/playwright";
import { expect, test, type Page } from "@playwright/test";
import { answerSlowly } from "./play-fault.ts";

const address = "/?phone=simulated&user=ming";
const question = "我说： 前面有什么？";
const answer = /^助手说： 我现在只能说说照片里有什么。.*请打开"导航"。$/;

const openTab = (page: Page, name: string) => page.getByRole("button", { name: new RegExp(`^${name}，4之`) }).click();
const messages = (page: Page) => page.locator("[data-message]");

test("a question is answered aloud while the answer still comes, and both stay", async ({ page, context }) => {
  await page.goto(address);
  await openTab(page, "对话");
  await page.getByRole("button", { name: "切换到键盘输入" }).click();
  await expect(page.getByRole("textbox", { name: "请输入问题" })).toBeFocused();
  await page.keyboard.type("前面有什么？");
  await answerSlowly(page, "v1/chat");
  await page.getByRole("button", { name: "发送" }).click();
  const shown = await page.waitForFunction(
    () =>
      window.phone!.spoken.some(({ text }) => text.startsWith("我现在")) &&
      [...document.querySelectorAll("[data-message]")].at(-1)!.textContent,
  );
  expect(await shown.jsonValue()).not.toContain("导航");
  await expect(messages(page)).toHaveText([question, answer]);
  await expect(page.getByRole("textbox", { name: "请输入问题" })).toBeFocused();
  await expect(page.getByRole("textbox", { name: "请输入问题" })).toHaveValue("");
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);

  await page.reload();
  await openTab(page, "对话");
  await expect(messages(page)).toHaveText([question, answer]);

  const second = await context.newPage();
  await second.goto(address);
  await openTab(second, "对话");
  const inUse = "应用已在另一个窗口打开，请先关闭那个窗口";
  await expect(second.getByRole("heading", { name: inUse })).toBeFocused();
  await expect
    .poll(() => second.evaluate(() => window.phone!.spoken.map(({ text }) => text)))
    .toEqual(["已打开对话", inUse]);
  await page.close();
  await second.getByRole("button", { name: "知道了" }).click();
  await expect(second.getByRole("region", { name: "对话记录" }).getByText(inUse)).toBeVisible();
  await openTab(second, "识别");
  await second.waitForTimeout(350); // a second tap on the bar comes too soon before
  await openTab(second, "对话");
  await expect(messages(second)).toHaveText([question, answer]);
  await expect(second.getByText(inUse)).toHaveCount(0);
});
