/*
 * Measures the thread time for each frame of a film under a growing load of engines. The camera
 * module is imported once into an empty page and kept in a global, so all cases share one camera
 * and one running frame count. Each case is started, given two seconds to settle, measured for
 * five and stopped, so that its engines don't burden the next.
 */
import type { BenchCamera, openBenchCamera } from "../camera-page.ts";
import type { Figure, Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

declare global {
  var benchCamera: BenchCamera;
}

const seconds = 5;
const cases = [
  { engines: 0, isHeard: false },
  { engines: 1, isHeard: false },
  { engines: 3, isHeard: false },
  /** The page hears of each frame, with its brightness. */
  { engines: 3, isHeard: true },
] as const;

/** What each frame of a 1080p film costs while engines pull pictures of 640 × 640 five times a second. */
const frames: Measurement = async ({ openModulePage }) => {
  const page = await openModulePage();
  // This function runs in the page, so the path is resolved against the development server, not
  // against this folder.
  await page.evaluate(async (path) => {
    const module = (await import(path)) as { openBenchCamera: typeof openBenchCamera };
    globalThis.benchCamera = await module.openBenchCamera();
  }, "/scripts/bench/camera-page.ts");
  const worked = await watchThread(page);
  const countFrames = () => page.evaluate(() => globalThis.benchCamera.frames());
  const costs: Figure[] = [];
  for (const { engines, isHeard } of cases) {
    await page.evaluate(([count, heard]) => globalThis.benchCamera.start(count, heard), [engines, isHeard] as const);
    await page.waitForTimeout(2000);
    const before = await countFrames();
    // The result is dropped on purpose: the call begins a new span, which keeps the start and the
    // settling out of the cost.
    await worked();
    await page.waitForTimeout(seconds * 1000);
    // With 450 ms of work while the count rises from 1,000 to 1,150, a frame costs 3 ms.
    const cost = (await worked()) / ((await countFrames()) - before);
    costs.push([`the page's thread a frame, ${engines} engines${isHeard ? ", the page hears of it" : ""}`, cost, "ms"]);
    await page.evaluate(() => globalThis.benchCamera.stop());
  }
  return costs;
};
export default frames;
