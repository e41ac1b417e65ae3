import type { Page } from "playwright";

/** What the page still holds when the garbage is gone: objects and buffers. */
export async function usedMegabytes(page: Page) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("HeapProfiler.collectGarbage");
  const { usedSize, backingStorageSize } = await devTools.send("Runtime.getHeapUsage");
  await devTools.detach();
  return (usedSize + backingStorageSize) / 1e6;
}
