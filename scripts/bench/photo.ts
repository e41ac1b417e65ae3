import type { Page } from "playwright";
import { playFault } from "../../e2e/play-fault.ts";

export const pictureButton = (page: Page) => page.getByRole("button", { name: "双击识别画面，双击并按住提问" });

/** The service answers the next photos at once, so that only the app's own time counts. */
export const answerPhotosAtOnce = (page: Page, times: number) =>
  playFault(page, { path: "v1/image", times, stream: { pieces: ["前面是一扇门。"], pause: 0 } });

/** Takes a photo as a person does, and gives the milliseconds from the tap to the first word. */
export async function tapForWords(page: Page) {
  await page.evaluate(() => {
    const { spoken } = window.phone!;
    const before = spoken.length;
    window.firstWord = new Promise((resolve) => {
      const tapped = () => {
        const start = performance.now();
        const timer = setInterval(() => {
          // On a busy machine the user is asked to wait before.
          if (spoken.slice(before).every(({ text }) => text === "请稍等")) return;
          clearInterval(timer);
          resolve(performance.now() - start);
        }, 5);
      };
      document.addEventListener("pointerup", tapped, { capture: true, once: true });
    });
  });
  await pictureButton(page).click();
  const time = await page.evaluate(() => window.firstWord!);
  await page.waitForFunction(() => window.phone!.spoken.every(({ state }) => state !== "speaking"));
  return time;
}

declare global {
  interface Window {
    firstWord?: Promise<number>;
  }
}
