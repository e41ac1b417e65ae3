/*
 * Times a chat of 10,000 messages in two ways: opening it, and going back to older messages. Both
 * run the same function in the page, which acts and then waits until more messages can be seen.
 * The order matters: each opening begins with a reload, while the scrolling goes on in the chat
 * that the last opening left on the screen.
 */
import type { Page } from "playwright";
import { openFilledApp } from "../fill-conversation.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";
import { least, repeat, type Measurement } from "../measurement.ts";

const messages = 10_000;

/** Milliseconds until more messages stand there than before. */
const timeMessages = (page: Page, act: "chooses the tab" | "goes to the oldest") =>
  page.evaluate(async (way) => {
    // Those of a tab that lies behind are there but not to be seen.
    const isSeen = (message: Element) => message.checkVisibility({ visibilityProperty: true });
    const count = () => [...document.querySelectorAll("[data-message]")].filter(isSeen).length;
    const before = count();
    const began = performance.now();
    // The click is made inside the page, so the way from the benchmark to the browser is not in
    // the time.
    if (way === "chooses the tab") document.querySelector<HTMLElement>("[aria-label^=对话，4之]")!.click();
    else document.querySelector("[aria-label=对话记录]")!.scrollTop = -1e9;
    // Looks once a frame, so the time is exact to about a frame. The loop ends only when a message
    // is added, so there must be older ones left.
    while (count() === before) await new Promise(requestAnimationFrame);
    return performance.now() - began;
  }, act);

const conversation: Measurement = async (bench) => {
  const page = await openFilledApp(bench, { texts: messages, photos: 0 });
  const comings = await repeat(5, async () => {
    // Without it, only the first round would find the chat not yet opened.
    await page.reload();
    await page.getByRole("heading", { level: 1 }).first().waitFor();
    // A photo goes into the conversation, too, and opens its database.
    await answerPhotosAtOnce(page, 1);
    await tapForWords(page);
    await page.waitForTimeout(2000);
    return timeMessages(page, "chooses the tab");
  });
  const olderOnes = await repeat(9, async () => {
    await page.waitForTimeout(300);
    return timeMessages(page, "goes to the oldest");
  });
  return [
    [`from the tab's choice to the newest of ${messages} messages`, least(comings), "ms"],
    ["from the oldest one that stands there to ten older ones, a wait of 300 ms included", least(olderOnes), "ms"],
  ];
};
export default conversation;
