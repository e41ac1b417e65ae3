/*
 * Measures how soon a sound follows a change of the filmed lamp, and what watching costs the
 * page's thread. The app is first brought into its night mode and started; only then does the film
 * begin. For 45 seconds the page notes when sounds are added to the phone's list, in milliseconds
 * since the film's start, the same scale as the changes above.
 */
import { median, type Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const framesASecond = 30;
/** The film's lamp turns green after ten seconds, red after thirty, and green again after forty. */
const changes = [10_000, 30_000, 40_000];

const crossing: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.getByRole("slider", { name: "识别模式" }).focus();
  const start = page.getByRole("button", { name: "开始识别" });
  // Other pages have a button of that name, too.
  while (!(await page.getByRole("button", { name: "夜晚" }).isVisible())) {
    await page.keyboard.press("ArrowUp");
    await page.waitForTimeout(1000);
  }
  await page.getByText("正在初始化...").waitFor({ state: "hidden" });
  await start.click();
  await page.getByRole("button", { name: "停止识别" }).waitFor();
  const worked = await watchThread(page);
  const beats = await page.evaluate(
    ([length]) =>
      new Promise<number[]>((resolve) => {
        const phone = window.phone!;
        phone.cameraFilm = "crossing";
        // Taken right after the film is set, so that 10,000 here means ten seconds into the film.
        const began = performance.now();
        const heard: number[] = [];
        // The first beat comes with the sound.
        const timer = setInterval(() => {
          // Several sounds may have come since the last look, hence the loop. Those from before
          // the film get a time near zero and don't matter, since the first change is at 10,000.
          while (heard.length < phone.sounds.length) heard.push(performance.now() - began);
          if (performance.now() - began < length) return;
          clearInterval(timer);
          resolve(heard);
        }, 5);
      }),
    [changes.at(-1)! + 5000] as const,
  );
  const delays = changes.flatMap((change) => {
    // A first sound at 10,420 after the change at 10,000 gives a delay of 420 ms. A change that no
    // sound follows is left out of the median.
    const beat = beats.find((time) => time > change);
    return beat === undefined ? [] : [beat - change];
  });
  const spent = await worked();
  // 45 seconds at 30 frames are 1,350, the number the thread's time is shared among.
  const frames = ((changes.at(-1)! + 5000) / 1000) * framesASecond;
  if (delays.length === 0) throw new Error("No lamp was heard");
  return [
    ["from the lamp's change to the first beat of its colour", median(delays), "ms"],
    ["the page's thread a frame while the crossing is watched", spent / frames, "ms"],
  ];
};
export default crossing;
