import { repeat, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";
import { usedMegabytes } from "../used-megabytes.ts";

const count = 100;

const photos: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.evaluate(() => void (window.phone!.speechSpeed = 50));
  await answerPhotosAtOnce(page, count + 1);
  await tapForWords(page);
  const before = await usedMegabytes(page);
  await repeat(count, () => tapForWords(page));
  return [
    ["the page's memory after one photo", before, "MB"],
    [`the page's memory after ${count} more`, await usedMegabytes(page), "MB"],
  ];
};
export default photos;
