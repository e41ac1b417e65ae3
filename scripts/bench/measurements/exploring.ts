/*
 * Lets the app explore by itself for 150 answers and measures the pauses between them and the
 * memory used. Answers are prepared first, then the right mode is sought and a question is spoken
 * while the picture's button is held. The pauses are taken in two runs, of 30 and 120 answers,
 * within the same session, and memory is read after each. The page is never reloaded in between,
 * as that would empty its memory.
 */
import type { Page } from "playwright";
import { median, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, pictureButton } from "../photo.ts";
import { usedMegabytes } from "../used-megabytes.ts";

/** As many answers as ten minutes bring, and those of the first two. */
const answers = { first: 30, all: 150 };

async function startExploring(page: Page) {
  const modes = page.getByRole("slider", { name: "识别模式" });
  await modes.focus();
  const isAuto = page.getByRole("button", { name: "现在是自动探索" });
  // Ten presses at most, so that a mode which doesn't appear can't keep the loop going for ever.
  for (let mode = 0; mode < 10 && !(await isAuto.isVisible()); mode++) {
    await page.keyboard.press("ArrowDown");
    await page.waitForTimeout(300);
  }
  // Set before the button is pressed, so that the words are there when the microphone goes on.
  await page.evaluate(() => window.phone!.setSpeechText("前面有什么"));
  await pictureButton(page).hover();
  // Pressing and letting go are separate steps because the button must stay down until the
  // microphone is on, and 800 ms longer.
  await page.mouse.down();
  await page.waitForFunction(() => window.phone!.isMicrophoneOn);
  await page.waitForTimeout(800);
  await page.mouse.up();
}

/** Milliseconds from the last word of an answer to the next request, for so many answers. */
const measurePauses = (page: Page, count: number) =>
  page.evaluate(async (wanted) => {
    const { spoken, log } = window.phone!;
    const pauses: number[] = [];
    const requests = () => log.filter((line) => line === "ExploreAgent: 发送 API 请求").length;
    const isSpeaking = () => spoken.some(({ state }) => state === "speaking");
    const change = async (isSo: () => boolean) => {
      // Looks every 4 ms or so. Both ends of a pause are found this way, so it is exact to a few
      // milliseconds.
      while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 4));
    };
    while (pauses.length < wanted) {
      // Emptied in place, since the phone goes on writing to these same arrays; new ones would
      // stay empty. It also takes away earlier speech and requests, so that each round starts
      // afresh.
      spoken.length = log.length = 0;
      await change(isSpeaking);
      await change(() => !isSpeaking());
      const end = performance.now();
      // Requests may have been logged while the answer was spoken, so the wait is for one more
      // than now, not for the first.
      const before = requests();
      await change(() => requests() > before);
      pauses.push(performance.now() - end);
    }
    return pauses;
  }, count);

const exploring: Measurement = async ({ openApp }) => {
  const page = await openApp();
  // Twice as many as are counted, 300 for 150, so that the supply outlasts both runs.
  await answerPhotosAtOnce(page, answers.all * 2);
  await page.evaluate(() => (window.phone!.speechSpeed = 10));
  await startExploring(page);
  const first = await measurePauses(page, answers.first);
  const before = await usedMegabytes(page);
  const rest = await measurePauses(page, answers.all - answers.first);
  return [
    ["exploring: last word to the next request", median([...first, ...rest]), "ms"],
    ["exploring: memory after the first answers", before, "MB"],
    ["exploring: memory after ten minutes' answers", await usedMegabytes(page), "MB"],
  ];
};
export default exploring;
