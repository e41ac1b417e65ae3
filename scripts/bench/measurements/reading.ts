import { median, repeat, type Measurement } from "../measurement.ts";
import { memoryOf, openTextPage, stopReading, tapToRead } from "../text-page.ts";
import { watchThread } from "../thread-time.ts";

const seconds = 10;
const framesASecond = 30;

const reading: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await openTextPage(page, "page");
  // By now everything else has loaded, and this page's engine waits for two seconds.
  const empty = await memoryOf(page);
  const first = await tapToRead(page);
  const times = await repeat(3, async () => {
    await stopReading(page);
    return tapToRead(page);
  });
  const memory = (await memoryOf(page)) - empty;
  // Without print it looks again and again.
  await page.evaluate(() => void (window.phone!.cameraFilm = "room"));
  await page.waitForTimeout(5000);
  const worked = await watchThread(page);
  await page.waitForTimeout(seconds * 1000);
  const cost = (await worked()) / (seconds * framesASecond);
  return [
    ["tap to the first word of a page, the engine loaded", median(times), "ms"],
    ["the same at the first use", first, "ms"],
    ["the page's thread a frame while text is looked for", cost, "ms"],
    ["memory that reading takes", memory, "MB"],
  ];
};
export default reading;
