/*
 * Taps the picture five times, with answers laid ready beforehand, and reports the median time
 * until the first spoken word.
 */
import { median, repeat, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, tapForWords } from "../photo.ts";

const firstWord: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await answerPhotosAtOnce(page, 5);
  const times = await repeat(5, () => tapForWords(page));
  return [["tap on the picture to first spoken word", median(times), "ms"]];
};
export default firstWord;
