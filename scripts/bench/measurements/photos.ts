import { repeat, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";
import { usedMegabytes } from "../used-megabytes.ts";

const count = 100;

const photos: Measurement = async ({ openApp }) => {
  const page = await openApp();
  // Who has taken ten photos is asked for a rating.
  const rating = page.getByRole("alertdialog", { name: "给Kestrova评分" });
  await page.addLocatorHandler(rating, () => rating.getByRole("button", { name: "取消" }).click());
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
