import type { Page } from "playwright";

type Work = "TaskDuration" | "ScriptDuration" | "LayoutDuration" | "RecalcStyleDuration";

/** Tells how many milliseconds the page's own thread has worked since it was last asked, whatever else the machine does. */
export async function watchThread(page: Page, ...kinds: Work[]) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  const wanted: readonly string[] = kinds.length > 0 ? kinds : ["TaskDuration"];
  let told = 0;
  const worked = async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    const before = told;
    told = metrics.reduce((sum, { name, value }) => sum + (wanted.includes(name) ? value * 1000 : 0), 0);
    return told - before;
  };
  await worked();
  return worked;
}
