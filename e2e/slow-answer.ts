import type { Page } from "@playwright/test";

/** The next answer from this path is written so slowly that its voice begins long before its end, also on a busy machine. */
export const answerSlowly = (page: Page, path: string) =>
  page.evaluate(
    async (body) => {
      await window.phone!.platform.fetch("/local/faults", { method: "POST", body });
    },
    JSON.stringify({ path, stream: { pause: 300 } }),
  );
