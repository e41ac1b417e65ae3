import type { Measurement } from "../measurement.ts";
import { openTextPage, tapToRead } from "../text-page.ts";

const minutes = 10;
const films = ["room", "crossing"] as const;

/** Rooms and streets without print: whatever is read there would be rubbish. */
const noPrint: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await openTextPage(page, "room");
  await tapToRead(page);
  for (let minute = 0; minute < minutes; minute++) {
    await page.evaluate((film) => void (window.phone!.cameraFilm = film), films[minute % 2]!);
    await page.waitForTimeout(60_000);
  }
  const words = await page.evaluate(() =>
    window.phone!.spoken.filter(({ text }) => !["已开始识别", "请稍等", "没有看见文字"].includes(text)),
  );
  for (const { text } of words) console.log(`no print, but "${text}"`);
  return [[`sentences read in ${minutes} minutes without print`, words.length, ""]];
};
export default noPrint;
