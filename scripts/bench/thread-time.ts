import type { Page } from "playwright";

type Work = "TaskDuration" | "ScriptDuration" | "LayoutDuration" | "RecalcStyleDuration";

/** Milliseconds that the page's own thread has worked, whatever else the machine does. */
export async function watchThread(page: Page, ...kinds: Work[]) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    const wanted: readonly string[] = kinds.length > 0 ? kinds : ["TaskDuration"];
    return metrics.reduce((sum, { name, value }) => sum + (wanted.includes(name) ? value * 1000 : 0), 0);
  };
}
