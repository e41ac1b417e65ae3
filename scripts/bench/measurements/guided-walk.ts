import { shareOfApp } from "../app-share.ts";
import { median, type Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const seconds = 40;

const guidedWalk: Measurement = async ({ openApp }) => {
  const page = await openApp();
  await page.getByRole("button", { name: /^导航/ }).click();
  await page.getByRole("button", { name: "搜索目的地" }).click();
  await page.getByRole("button", { name: "超市" }).click();
  await page.getByRole("button", { name: "路线" }).last().click();
  await page.getByRole("button", { name: "开始导航" }).click();
  await page.waitForFunction(() => window.phone!.spoken.some(({ text }) => text.startsWith("开始导航")));
  await page.evaluate(() => {
    const { maps, walker } = window.phone!;
    walker.walk(maps.ids.map((id) => maps.record(id)?.line ?? []).findLast(({ length }) => length > 0)!);
  });
  await page.waitForFunction(() => window.phone!.spoken.some(({ text }) => text === "方向正确"));
  const worked = await watchThread(page);
  // Each second has its position, and a word that it causes follows in the log.
  const delays = await page.evaluate(
    (time) =>
      new Promise<number[]>((resolve) => {
        const { log } = window.phone!;
        const found: number[] = [];
        let positionAt = 0;
        const push = log.push.bind(log);
        log.push = (...lines) => {
          for (const line of lines) {
            if (line.includes("onNaviLocationUpdate")) positionAt = performance.now();
            if (line.startsWith("TTSManager TTS开始播放: ")) found.push(performance.now() - positionAt);
          }
          return push(...lines);
        };
        setTimeout(() => resolve(found), time);
      }),
    seconds * 1000,
  );
  const spent = await worked();
  if (delays.length === 0) throw new Error("Nothing was heard on the way");
  // A real phone's map draws itself.
  await page.addStyleTag({ content: "[aria-label=导航地图] { display: none }" });
  const drawn = await watchThread(page, "LayoutDuration", "RecalcStyleDuration");
  const run = await watchThread(page, "ScriptDuration");
  await page.waitForTimeout(seconds * 1000);
  const [drawing, running] = [await drawn(), await run()];
  const share = await shareOfApp(page, seconds / 2);
  return [
    ["from a position to the word that it causes", median(delays), "ms"],
    ["the app's part of the page's thread, a second of a guided walk", (running * share + drawing) / seconds, "ms"],
    ["the whole thread, with the simulated phone and its map", spent / seconds, "ms"],
  ];
};
export default guidedWalk;
