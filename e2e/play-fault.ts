import type { Page } from "@playwright/test";

/** What the service answers badly when it is next asked. */
export const playFault = (page: Page, fault: object) =>
  page.evaluate(async (body) => {
    await window.phone!.platform.fetch("/local/faults", { method: "POST", body });
  }, JSON.stringify(fault));

/** The next answer from this path is written so slowly that its voice begins long before its end, also on a busy machine. */
export const answerSlowly = (page: Page, path: string) => playFault(page, { path, stream: { pause: 300 } });
