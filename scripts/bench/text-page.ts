import { readFileSync } from "node:fs";
import type { Page } from "playwright";
import type { CameraFilm } from "../../src/platform/simulated/camera/camera-films.ts";

const button = (page: Page, name: "开始识别" | "停止识别") => page.getByRole("button", { name });

/** From the photo page to the one that reads text aloud, with this before the camera. */
export async function openTextPage(page: Page, film: CameraFilm) {
  await page.evaluate((shown) => {
    window.phone!.cameraFilm = shown;
    window.phone!.speechSpeed = 20;
  }, film);
  await page.getByRole("slider", { name: "识别模式" }).press("End");
  for (const slider = page.getByRole("slider", { name: "识别模式" }); ; await slider.press("ArrowLeft")) {
    if ((await slider.getAttribute("aria-valuetext")) === "实时文字") break;
  }
  await button(page, "开始识别").waitFor();
}

/** Milliseconds from the tap to the first word that was read, the questions to wait aside. */
export async function tapToRead(page: Page) {
  const before = await page.evaluate(() => window.phone!.spoken.length);
  const start = performance.now();
  await button(page, "开始识别").click();
  const isRead = (count: number) =>
    window.phone!.spoken.slice(count).some(({ text }) => !["已开始识别", "请稍等"].includes(text));
  await page.waitForFunction(isRead, before, { timeout: 180_000, polling: 20 });
  return performance.now() - start;
}

export async function stopReading(page: Page) {
  await button(page, "停止识别").click();
  await button(page, "开始识别").waitFor();
}

/** Of the app with all its workers, in megabytes. */
export async function memoryOf(page: Page) {
  const devTools = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await devTools.send("SystemInfo.getProcessInfo");
  const sizes = processInfo
    .filter(({ type }) => type === "renderer")
    .map(({ id }) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, "utf8"))?.[1]));
  return Math.max(...sizes) / 1000;
}
