/*
 * Measures how long the page's main thread works for each frame of a playing film, case by case. A
 * blank page at the development server's address imports the camera module and keeps its object in
 * a global, where later calls into the page find it. Each case is started, left to settle, looked
 * at twice and stopped. Costs come from the difference between the two looks, since both frames
 * and working time are running totals.
 */
import type { Page } from "playwright";
import type { BenchCamera, openBenchCamera } from "./camera-page.ts";

declare global {
  var benchCamera: BenchCamera;
}

const cases = [
  { engines: 0, isHeard: false },
  { engines: 1, isHeard: false },
  { engines: 3, isHeard: false },
  /** The page hears of each frame, with its brightness. */
  { engines: 3, isHeard: true },
] as const;

/**
 * What each frame of a 1080p film costs the page's own thread while engines pull pictures of 640 × 640 five times a second.
 * The address is the development server's: the page imports single modules.
 */
export async function measureFrames(page: Page, address: string, seconds = 5) {
  const blank = `${address}/blank`;
  // The route answers by itself, so the page has the server's origin, from which it can import
  // modules, while no script of the app runs in it.
  await page.route(blank, (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
  await page.goto(blank);
  await page.evaluate(async (url) => {
    const module = (await import(url)) as { openBenchCamera: typeof openBenchCamera };
    globalThis.benchCamera = await module.openBenchCamera();
  }, `${address}/scripts/bench/camera-page.ts`);
  const session = await page.context().newCDPSession(page);
  // Thread ticks count the time for which the thread really ran. With ordinary time, a busy
  // machine would make the frames look dearer.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const look = async () => {
    const [frames, pictures] = await page.evaluate(async () => {
      const { benchCamera } = globalThis;
      return [benchCamera.frames(), await benchCamera.pictures()] as const;
    });
    const { metrics } = await session.send("Performance.getMetrics");
    // The browser gives this total in seconds; the factor makes milliseconds of it.
    return { frames, pictures, worked: metrics.find(({ name }) => name === "TaskDuration")!.value * 1000 };
  };

  const costs = [];
  for (const { engines, isHeard } of cases) {
    await page.evaluate(([count, heard]) => globalThis.benchCamera.start(count, heard), [engines, isHeard] as const);
    // What starting the engines costs falls into these two seconds, and so stays out of both
    // totals' difference.
    await page.waitForTimeout(2000);
    const before = await look();
    await page.waitForTimeout(seconds * 1000);
    const after = await look();
    const frames = after.frames - before.frames;
    // With 150 frames and 300 ms of work in 5 seconds, this is 30 frames a second at 2 ms each.
    costs.push({
      engines,
      isHeard,
      framesASecond: frames / seconds,
      picturesASecond: (after.pictures - before.pictures) / seconds,
      millisecondsAFrame: (after.worked - before.worked) / frames,
    });
    await page.evaluate(() => globalThis.benchCamera.stop());
  }
  return costs;
}
