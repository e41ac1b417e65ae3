import type { Page } from "playwright";
import { playFault } from "../../../e2e/play-fault.ts";
import { openFilledApp, openTab } from "../fill-conversation.ts";
import type { Bench, Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";
import { usedMegabytes } from "../used-megabytes.ts";

const texts = 500;
const photos = 100;
const pieces = 2000;

const rows = (page: Page) => page.locator("[data-message]");

/** Older messages come to who rests at the oldest one. */
async function scrollToOldest(page: Page, count: number) {
  await rows(page).first().waitFor();
  while ((await rows(page).count()) < count) {
    const known = await rows(page).count();
    // What lies between is passed by, and drawn.
    for (let at = Math.min(known - 1, 10); at >= 0; at -= 2) await rows(page).nth(at).scrollIntoViewIfNeeded();
    const hasMore = (before: number) => document.querySelectorAll("[data-message]").length > before;
    await page.waitForFunction(hasMore, known);
  }
}

/** Milliseconds of the page's thread for each piece of an answer that grows under many messages. */
async function measurePiece(bench: Bench) {
  const page = await openFilledApp(bench, { texts, photos: 0 });
  await openTab(page, "对话");
  await scrollToOldest(page, texts);
  // Without the end of a sentence nothing is spoken: only the growing counts.
  const stream = { pieces: Array.from({ length: pieces }, (_, at) => `第${at}步 `), pause: 5 };
  await playFault(page, { path: "v1/chat", stream });
  await page.getByRole("button", { name: "切换到键盘输入" }).click();
  await page.getByRole("textbox", { name: "请输入问题" }).fill("怎么走？");
  const worked = await watchThread(page);
  await page.keyboard.press("Enter");
  // Looking for a text in so many messages would count, too.
  await page.waitForFunction(() => window.phone!.log.some((line) => line.includes("流式数据完成")), null, {
    polling: 1000,
  });
  return (await worked()) / pieces;
}

const messages: Measurement = async (bench) => {
  const piece = await measurePiece(bench);
  const page = await openFilledApp(bench, { texts: 0, photos });
  const before = await usedMegabytes(page);
  await openTab(page, "对话");
  await scrollToOldest(page, photos);
  const during = await usedMegabytes(page);
  await openTab(page, "识别");
  await page.waitForTimeout(1000);
  return [
    [`the page's thread a piece of an answer under ${texts} messages`, piece, "ms"],
    [`the page's memory before ${photos} photos are scrolled by`, before, "MB"],
    ["the same with the oldest of them before the user", during, "MB"],
    ["the same once the chat is left", await usedMegabytes(page), "MB"],
  ];
};
export default messages;
