import type { Page } from "playwright";
import { diceFrom } from "../../../src/platform/numbers/test-random.ts";
import { median, repeat, type Measurement } from "../measurement.ts";
import { answerPhotosAtOnce, pictureButton, tapForWords } from "../photo.ts";
import { usedMegabytes } from "../used-megabytes.ts";

const modeCount = 7;
/** By then every page has been loaded. */
const roundsToSeeAll = 3;
const rounds = 5;
const stepsPerRound = 15;

/** Goes on by one mode, and gives the milliseconds until a picture of the next page's camera is on the screen. */
const nextMode = (page: Page) =>
  page.evaluate(async () => {
    const film = () =>
      [...document.querySelectorAll("video")].find((video) => !video.closest("[inert]") && video.srcObject);
    const modes = document.querySelector<HTMLInputElement>("input[aria-label=识别模式]")!;
    const before = film();
    const start = performance.now();
    modes.stepUp();
    modes.dispatchEvent(new Event("input", { bubbles: true }));
    const films = new Set<HTMLVideoElement>();
    let isLive = false;
    // A mode without a camera has none, and a question for a permission may come between.
    while (!isLive && performance.now() - start < 3000) {
      const now = film();
      if (now && now !== before && !films.has(now)) {
        films.add(now);
        now.requestVideoFrameCallback(() => (isLive = true));
      }
      await new Promise(requestAnimationFrame);
    }
    return isLive ? performance.now() - start : undefined;
  });

/** Through modes, tabs, help and other apps, in no order. */
async function walk(page: Page, next: (below: number) => number) {
  const press = (name: RegExp) => () =>
    page.evaluate((source) => {
      const isMeant = (button: HTMLElement) =>
        !button.closest("[inert]") && new RegExp(source).test(button.ariaLabel ?? button.textContent);
      [...document.querySelectorAll("button")].find(isMeant)?.click();
    }, name.source);
  const open = (link: string) => () => page.evaluate((name) => window.phone!.openLink(`kestrova://${name}`), link);
  const ways = [
    () => nextMode(page),
    ...["text", "document", "scan-card", "auto-explore", "manual-explore", "lookout"].map(open),
    ...[/^对话，/, /^设置，/, /^导航，/, /^识别，/, /^帮助/, /^闪光灯/, /^.置摄像头/, /^开始识别/, /^停止识别/].map(
      press,
    ),
    async () => {
      await page.evaluate(() => window.phone!.toBackground());
      await page.waitForTimeout(next(900));
      await page.evaluate(() => window.phone!.toForeground());
    },
    () => page.evaluate((time) => window.phone!.unplugCamera(time), next(600)),
  ];
  for (let step = 0; step < stepsPerRound; step++) {
    if (await page.evaluate(() => !document.querySelector("[data-page='/main']:not([inert])"))) {
      await page.evaluate(() => window.phone!.pressBack());
    }
    const isInTab = await page.evaluate(
      () => !document.querySelector("input[aria-label=识别模式]")?.closest("[inert]"),
    );
    const way = next(ways.length);
    if (way > 0 || isInTab) await ways[way]!();
    await page.waitForTimeout(next(500));
  }
  while (await page.evaluate(() => !document.querySelector("[data-page='/main']:not([inert])"))) {
    await page.evaluate(() => window.phone!.pressBack());
    await page.waitForTimeout(500);
  }
  await open("lookout")();
  await pictureButton(page).waitFor();
  await page.waitForTimeout(1500);
}

/** Without what the simulated phone has written down for its reader. */
async function memoryOf(page: Page) {
  await page.evaluate(() => {
    const { log, noticed, spoken, sounds, vibrations } = window.phone!;
    for (const list of [log, noticed, spoken, sounds, vibrations]) list.length = 0;
  });
  return usedMegabytes(page);
}

const recognitionTab: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.evaluate(() => void (window.phone!.speechSpeed = 50));
  await answerPhotosAtOnce(page, 7);
  await tapForWords(page);
  const first = median(await repeat(3, () => tapForWords(page)));
  await repeat(modeCount, () => nextMode(page));
  const changes = (await repeat(2 * modeCount, () => nextMode(page))).filter((time) => time !== undefined);
  const next = diceFrom(24);
  await repeat(roundsToSeeAll, () => walk(page, next));
  const before = await memoryOf(page);
  await repeat(rounds, () => walk(page, next));
  const after = await memoryOf(page);
  const last = median(await repeat(3, () => tapForWords(page)));
  return [
    ["from a change of mode to the next page's live picture", median(changes), "ms"],
    ["the longest of these", Math.max(...changes), "ms"],
    ["the page's memory when a walk has led to every page", before * 1000, "kB"],
    [`the page's memory after ${rounds} more walks`, after * 1000, "kB"],
    ["from a tap to the first word of a photo, before the walks", first, "ms"],
    ["the same after them", last, "ms"],
  ];
};
export default recognitionTab;
