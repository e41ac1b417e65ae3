import type { Page } from "playwright";

/** Milliseconds that the page's own thread has worked, whatever else the machine does. */
export async function watchThread(page: Page, kind: "TaskDuration" | "ScriptDuration" = "TaskDuration") {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === kind)!.value * 1000;
  };
}
