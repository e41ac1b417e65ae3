import type { Figure, Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const seconds = 4;

/** A 1080p film in the viewfinder, and engines that look at each frame. */
const frames: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.evaluate(() => void (window.phone!.cameraFilm = "page"));
  const worked = await watchThread(page);
  const shownFrames = () =>
    page.evaluate(() => document.querySelector("video")!.getVideoPlaybackQuality().totalVideoFrames);
  const figures: Figure[] = [];
  for (const engines of [0, 1, 3]) {
    await page.evaluate((count) => {
      const { channels } = window.phone!.platform;
      window.endEngines?.();
      const endings = Array.from({ length: count }, () => channels.listen("kestrova/camera/imageStream", () => {}));
      window.endEngines = () => endings.forEach((end) => end());
    }, engines);
    await page.waitForTimeout(1000);
    const before = [await worked(), await shownFrames()] as const;
    await page.waitForTimeout(seconds * 1000);
    const cost = ((await worked()) - before[0]) / ((await shownFrames()) - before[1]);
    figures.push([`the page's thread a frame, ${engines} engines`, cost, "ms"]);
  }
  return figures;
};
export default frames;

declare global {
  interface Window {
    endEngines?: () => void;
  }
}
