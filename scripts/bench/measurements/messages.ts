import type { Page } from "playwright";
import { repeat, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";
import { watchThread } from "../thread-time.ts";
import { usedMegabytes } from "../used-megabytes.ts";

const shownMessages = 500;
const pieces = 2000;
const photos = 100;

const openTab = (page: Page, name: string) => page.getByRole("button", { name: new RegExp(`^${name}，`) }).click();

async function ask(page: Page, stream: object, times = 1) {
  const body = JSON.stringify({ path: "v1/chat", times, stream });
  await page.evaluate((fault) => window.phone!.platform.fetch("/local/faults", { method: "POST", body: fault }), body);
  const field = page.getByRole("textbox", { name: "请输入问题" });
  for (let time = 0; time < times; time++) {
    const before = await page.locator("[data-message]").count();
    await field.fill("还有呢？");
    await page.getByRole("button", { name: "发送", exact: true }).click();
    const isAnswered = (count: number) => document.querySelectorAll("[data-message]").length >= count + 2;
    await page.waitForFunction(isAnswered, before, { polling: 10 });
  }
}

/** Milliseconds of the page's thread for each piece of an answer that grows under many messages. */
async function measurePiece(page: Page) {
  await openTab(page, "对话");
  await page.getByText("输入问题").waitFor();
  await ask(page, { pieces: ["好的。"], pause: 0 }, shownMessages / 2);
  const worked = await watchThread(page);
  const before = await worked();
  // Without the end of a sentence nothing is spoken: only the growing counts.
  await ask(page, { pieces: Array.from({ length: pieces }, (_, at) => `第${at}步 `), pause: 5 });
  await page.getByText(`第${pieces - 1}步`).waitFor({ timeout: 120_000 });
  return ((await worked()) - before) / pieces;
}

/** Until nothing older comes. */
async function scrollToOldest(page: Page) {
  const rows = page.locator("[data-message]");
  for (let known = 0; known < (await rows.count());) {
    known = await rows.count();
    for (let at = known - 1; at >= 0; at -= 4) await rows.nth(at).scrollIntoViewIfNeeded();
    await page.waitForTimeout(1500);
  }
}

const messages: Measurement = async ({ openApp }) => {
  const chat = await openApp();
  await chat.evaluate(() => void (window.phone!.speechSpeed = 50));
  const piece = await measurePiece(chat);

  const page = await openApp();
  await page.evaluate(() => void (window.phone!.speechSpeed = 50));
  await openTab(page, "对话");
  await page.getByText("输入问题").waitFor();
  await openTab(page, "识别");
  await answerPhotosAtOnce(page, photos);
  await repeat(photos, () => tapForWords(page));
  const before = await usedMegabytes(page);
  await openTab(page, "对话");
  await page.locator("[data-message]").first().waitFor();
  await scrollToOldest(page);
  const during = await usedMegabytes(page);
  await openTab(page, "识别");
  await page.waitForTimeout(1000);
  return [
    [`the page's thread a piece of an answer under ${shownMessages} messages`, piece, "ms"],
    [`the page's memory before ${photos} photos are scrolled by`, before, "MB"],
    ["the same with the last of them before the user", during, "MB"],
    ["the same once the chat is left", await usedMegabytes(page), "MB"],
  ];
};
export default messages;
