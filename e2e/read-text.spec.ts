import AxeBuilder from "@axe-core/playwright";
import { expect, test, type Page } from "@playwright/test";

/** On a slow machine the page's first lines are said one by one, while the others are still read. */
const notice = /已开始识别(请稍等)*停水通知。?尊敬的各位住户：因供水管道检修/;
const button = (page: Page, name: string) => page.getByRole("button", { name });
const spoken = (page: Page) => page.evaluate(() => window.phone!.spoken.map(({ text }) => text).join(""));

async function readNotice(page: Page) {
  await expect(button(page, "开始识别")).toBeVisible();
  await expect.poll(() => spoken(page)).toContain("已打开实时文字");
  await page.evaluate(() => void (window.phone!.cameraFilm = "page"));
  await button(page, "开始识别").click();
  await expect.poll(() => spoken(page)).toMatch(notice);
}

test("print in view is read aloud until a tap, and the phone needs no network for it from then on", async ({
  page,
  context,
}) => {
  await page.goto("/?phone=simulated&user=ming&quickAction=scan_text");
  await readNotice(page);
  // A slow machine presses the button later.
  await page.evaluate(() => void (window.phone!.speechSpeed = 0.05));
  await button(page, "停止识别").click();
  await expect.poll(() => spoken(page)).toMatch(/已停止识别$/);
  expect(await page.evaluate(() => window.phone!.spoken.at(-2)!.state)).toBe("stopped");

  await context.route(/\.onnx|ort-wasm.*\.wasm|ppocr/, (route) => route.abort());
  await page.reload();
  await readNotice(page);
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);
});
